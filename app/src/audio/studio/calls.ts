// The studio's calls as the page makes them. `Studio` takes every argument as `unknown` and checks it, so the host hands
// them on as they came. A failure's message is the person's sentence.

import type * as T from './types.ts'

type Summary<More = unknown> = Promise<T.BookSummary & More>
type Chapter = Promise<T.ChapterView>
type Queue = Promise<T.QueueView>
type Jobs = { jobs: { id: string }[] }
type Case = { caseSensitive?: boolean }

export interface StudioCalls {
  // Books and their text
  list(): T.BookRow[]
  summary(pid: string): Summary
  update(pid: string, patch: T.BookPatch): Summary
  setCover(pid: string, file: string): Summary
  chapter(pid: string, cid: string): Chapter
  editLine(pid: string, cid: string, lineId: string, text: string): Chapter
  editParagraph(pid: string, cid: string, pi: number, text: string): Chapter
  renameChapter(pid: string, cid: string, title: string): Summary
  moveChapter(pid: string, cid: string, to: number): Summary
  removeChapter(pid: string, cid: string): Summary
  addChapter(pid: string, title: string, text: string, at?: number): Summary
  toggleScene(pid: string, cid: string, pi: number): Chapter
  find(pid: string, query: string, options?: Case): Promise<T.Match[]>
  replaceAll(pid: string, query: string, replacement: string, options?: Case): Summary<{ changed: number }>
  snapshot(pid: string, name?: string): Summary
  restore(pid: string, sid: string): Summary

  // A book comes in
  importDraft(source: T.DraftSource): Promise<T.PrepareView>
  cleanDraft(draftId: string, rules?: string[] | null): Promise<T.PrepareView>
  draftChapterText(draftId: string, i: number): string
  editDraft(draftId: string, edit: T.DraftEdit): Promise<T.PrepareView>
  /** The person wants no audiobook of it. */
  dropDraft(draftId: string): void
  createFromDraft(draftId: string, options?: T.NewBook): Summary
  textBook(bookId: string | number, from?: number, to?: number): Promise<T.WrittenBook>
  checkNewChapters(pid: string): Promise<T.NewChapters>
  bookChanged(bookId: string | number): Promise<T.TakenChanges[]>
  translate(pid: string, lang: string): Summary
  cancelTranslate(): true
  pauseTranslate(on: boolean): boolean

  // Voices
  engines(force?: boolean): Promise<T.EnginesView>
  installEngine(engineId: string, options?: { designer?: boolean }): Promise<T.EnginesView>
  measure(engineId: string): Promise<{ minutes: number; text: string }>
  voiceDialFor(engineId: string, voiceId: string, pid?: string): Promise<{ wpm: number; target: number; dial: number }>
  voiceList(engineId: string): Promise<readonly T.VoiceRow[]>
  defaultVoiceFor(engineId: string, role: T.Role): string | null
  sample(request: T.SampleRequest): Promise<{ file: string }>
  design(request: T.DesignRequest): Promise<T.Candidate[]>
  saveVoice(voice: T.VoiceToSave): T.SavedVoice
  importVoice(voice: T.VoiceToImport): Promise<T.SavedVoice>
  previewDelivery(pid: string, settings?: T.PreviewSettings): Promise<T.Preview>
  audition(pid: string, voiceId: string, engineId?: string): Promise<{ file: string; text: string }>

  // The cast and the words
  scanCast(pid: string, options?: T.ScanOptions): Promise<T.ScanResult>
  castPause(pid: string, on: boolean): boolean
  castStop(pid: string): boolean
  mainCast(pid: string): T.Member[]
  castVoices(pid: string, keys?: string[] | null): Summary<{ note?: string; stopped?: boolean; of?: number }>
  stopCastVoices(): boolean
  tellerVoice(
    pid: string,
    options?: { dismiss?: boolean; description?: string },
  ): Summary<{ voice?: string; description?: string }>
  castUpdate(pid: string, key: string, patch: T.CastPatch): Summary
  castAdd(pid: string, member: { name: string; gender?: T.Gender }): Summary<{ key: string }>
  castMerge(pid: string, from: string, into: string): Summary
  /** A null key is the narrator. */
  assignQuote(pid: string, cid: string, pi: number, q: number, key: string | null): Chapter
  assignLine(pid: string, cid: string, lineId: string, key: string | null): Chapter
  /** An empty spoken form takes the word off the list. */
  pronounceSet(pid: string, written: string, spoken: string): Summary<{ affected: number }>
  pronounceSuggest(pid: string): Promise<{ words: T.Suggestion[]; ai: boolean }>
  pronounceMisreads(pid: string, options?: { ai?: boolean }): Promise<{ words: T.MisreadWord[]; ai: boolean }>

  // Recording
  record(request: T.RecordRequest): Promise<Jobs>
  queue(): Queue
  pause(): Queue
  resume(): Queue
  stop(jobId?: string | null): Queue
  retry(jobId: string): Queue
  estimate(pid: string): Promise<T.Estimate>
  estimates(pid: string): Promise<{ words: number; engines: T.EngineEstimate[] }>

  // Takes, fixes and the chapter check
  chooseTake(pid: string, cid: string, lineId: string, take: number): Chapter
  okayLine(pid: string, cid: string, lineId: string): Chapter
  markLine(pid: string, cid: string, lineId: string, on: boolean, note?: string): Chapter
  heardLines(
    pid: string,
    cid: string,
    lineIds: string[],
  ): Promise<{ listened: number; seconds: number; marked: number; changed: boolean }>
  /** Null, '' or 0 clears a setting. */
  lineStyle(
    pid: string,
    cid: string,
    lineId: string,
    style?: { [Key in keyof T.LineStyle]?: T.LineStyle[Key] | null } | null,
    locked?: boolean,
  ): Chapter
  lineSay(pid: string, cid: string, lineId: string, text: string): Chapter
  settleFlags(pid: string): Promise<T.Settled>
  redoFlagged(pid: string): Promise<Jobs & { lines: number }>
  fixLines(request: T.FixRequest): Promise<T.FixResult>
  reviewState(pid: string): T.ReviewState
  reviewMode(pid: string, mode: T.Review['mode']): T.ReviewState
  reviewOk(pid: string, cid: string): T.ReviewState
  trustListenBack(pid: string): Promise<{ trusted: number; left: number; state: T.ReviewState }>
  reviewNote(request: { pid: string; cid: string; note: string; lineIds?: string[] }): Promise<T.NoteResult>

  // Joining and export
  paceFactors(pid: string): Promise<T.PaceFactors>
  render(pid: string, cid: string): Promise<T.JoinedChapter>
  narratorCredit(pid: string): string
  /** Fails with a `NotReadyError` (export/not-ready.ts) while sentences are not recorded, unless `allowGaps`. */
  exportBook(pid: string, request?: T.ExportRequest): Promise<T.ExportResult>
  cancelExport(): boolean
}
