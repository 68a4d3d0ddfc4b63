// The last step of an audiobook: its parts become the finished files.

import { basename, isAbsolute, join } from 'node:path'
import { messageOf, PersonError, throwIfStopped } from '../../../common/errors.ts'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { hundredths, recordOf, stringOf } from '../../../common/values.ts'
import { FORMAT_IDS, FORMATS } from '../../render/export/formats.ts'
import { type BookDetails, type Cancel, exportBook as makeFiles, measure } from '../../render/export/index.ts'
import { asText, check } from '../../render/export/storecheck.ts'
import { oneOf, textsOf } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from '../projects/book.ts'
import { openBook } from '../projects/shelf.ts'
import type { ExportResult, LastExport } from '../types.ts'
import { noteBegun, noteEnded } from './killed.ts'
import { NotReadyError } from './not-ready.ts'
import { noteChapters, removeOutdated } from './outdated.ts'
import { begin, detailsOf, dropOwnJoins, type Exporting, notReadyIn, type Part, partsOf } from './parts.ts'
import { makeSample } from './retail-sample.ts'
import { writeTimings } from './timings.ts'
import { clearWork, keepFinished, newWorkFolder, putInPlace } from './work-folder.ts'

const formatIn = oneOf(FORMAT_IDS)

const STORE_FOLDER = 'Store files'
const STORE_CHECK = 'Store check.txt'

const PEAKS = 'Bringing the peaks under the stores’ limit'

/** The gain in dB that brings a true peak safely under the stores' −3 dB; 0 when it is there already. */
export const gainFor = (truePeak: number) => (truePeak > -3.05 ? hundredths(-(truePeak + 3.6)) : 0)

/** The files that an export makes, and of what. */
interface Making extends Exporting {
  parts: Part[]
  details: BookDetails
  /** Where the files are made. */
  work: string
  /** Whether a voice needs the cores now. */
  isBusy: () => boolean
}

async function encode({ studio, book, work, isBusy, signal, format, parts, details }: Making, gainDb = 0) {
  throwIfStopped(signal)
  const cancel: Cancel = {}
  const kill = () => cancel.kill?.()
  const onProgress = (fraction: number) => studio.emit('export', { fraction })
  signal.addEventListener('abort', kill)
  try {
    const { loudness } = book.data.settings
    return await makeFiles(parts, details, { format, outDir: work, loudness, gainDb, cancel, isBusy, onProgress })
  } finally {
    signal.removeEventListener('abort', kill)
  }
}

/** Gives the files their place and notes them there. */
function finish({ book, format, outDir, work }: Making, made: Omit<LastExport, 'at' | 'format' | 'outDir'>) {
  putInPlace(work, outDir)
  const chapters = book.data.lastExport?.chapters
  const files = made.files.map(file => join(outDir, basename(file)))
  const timings = made.timings && join(outDir, basename(made.timings))
  book.data.lastExport = { at: Date.now(), format, outDir, ...made, files, timings, ...(chapters && { chapters }) }
  book.save()
  return files
}

async function makeAudiobook(making: Making): Promise<ExportResult> {
  const { format, outDir, work, parts, signal } = making
  begin(making, `Making the ${format.toUpperCase()} file`)
  const { files, starts, secs, coverLeftOut } = await encode(making)
  const timings = starts ? await writeTimings(work, parts, starts) : null
  const loudness = async () => {
    // A whole book is heard through.
    begin(making, 'Checking how loud it is')
    const heard = files.length ? await measure(files[0], signal).catch(() => null) : null
    throwIfStopped(signal)
    return heard
  }
  let measured = await loudness()
  // The lengths stay, and so do the timings.
  const gainDb = measured && FORMATS[format].isLossy ? gainFor(measured.truePeak) : 0
  if (gainDb) {
    begin(making, PEAKS)
    await encode(making, gainDb)
    measured = await loudness()
  }
  const placed = finish(making, { files, secs: secs ?? 0, timings })
  return { files: placed, starts, secs, ...(coverLeftOut && { coverLeftOut }), check: measured, outDir }
}

async function makeStoreSet(whole: Making, missing: number): Promise<ExportResult> {
  begin(whole, 'Choosing the retail sample')
  const retail = await makeSample(whole, whole.parts).catch(error => {
    whole.studio.logger.log('warn', 'export', `No retail sample: ${messageOf(error)}`)
    return null
  })
  const making = { ...whole, parts: retail ? [...whole.parts, retail.part] : whole.parts }
  const { title, author, cover = null, narrator, description } = making.details
  const { credits = { open: true, close: true } } = making.book.data
  const makeChecked = async (phase: string, gainDb: number) => {
    begin(making, phase)
    const { files, sample = null } = await encode(making, gainDb)
    begin(making, 'Checking the files against store rules')
    const set = { files, sample, cover, credits, author, narrator, missing, description }
    const store = await check(set, making.signal, making.isBusy)
    throwIfStopped(making.signal)
    return { files, sample, store }
  }
  const first = await makeChecked('Making the MP3 files', 0)
  const gainDb = Math.min(0, ...first.store.files.map(({ truePeak }) => gainFor(truePeak ?? Number.NaN)))
  const { files, sample, store } = gainDb ? await makeChecked(PEAKS, gainDb) : first
  const { outDir, work } = making
  writeFileAtomic(join(work, STORE_CHECK), asText(store, title))
  const placed = finish(making, { files, secs: 0, timings: null, check: store.worst })
  return {
    files: placed,
    outDir,
    store,
    sample: sample && join(outDir, basename(sample)),
    sampleFrom: retail?.origin ?? null,
  }
}

async function run(studio: StudioCore, book: Book, signal: AbortSignal, request: unknown) {
  const asked = recordOf(request)
  const format = formatIn(asked.format) ?? 'm4b'
  const folder = isAbsolute(stringOf(asked.outDir)) ? stringOf(asked.outDir) : join(book.dir, 'export')
  const outDir = format === 'store' ? join(folder, STORE_FOLDER) : folder
  const allowGaps = !!asked.allowGaps
  const exporting = { studio, book, format, signal, outDir, allowGaps }
  await book.readAll()
  const chosen = textsOf(asked.cids).map(cid => book.listed(cid))
  const cids = chosen.length ? chosen : book.data.chapters.map(({ id }) => id)
  const notReady = await notReadyIn(book, cids)
  if (notReady.length && !allowGaps) throw new NotReadyError(notReady)
  // Credits and titles alone are no audiobook.
  if (!cids.some(cid => book.chapter(cid).lines.some(({ status = 'new' }) => status !== 'new')))
    throw new PersonError('Nothing is recorded yet. Record a chapter first, then export the audiobook.')

  noteBegun(studio, book, outDir)
  const parts = await partsOf(exporting, cids)
  throwIfStopped(signal)
  // Only the joining finds a take that is silent. No sentence is left out without a word.
  const missing = parts.reduce((sum, part) => sum + (part.missing ?? 0), 0)
  if (missing && !allowGaps) throw new NotReadyError(await notReadyIn(book, cids))
  const details = detailsOf(exporting)
  const work = newWorkFolder(outDir)
  const making = { ...exporting, parts, details, work, isBusy: () => studio.recorder.speaking }
  try {
    const made = await (format === 'store' ? makeStoreSet(making, missing) : makeAudiobook(making))
    if (!chosen.length) {
      await removeOutdated(book, format, making.outDir, made.files)
      await noteChapters(book, format, made.files)
      book.save()
    }
    const untitled = parts.flatMap(part => (part.untitled ? part.title : []))
    return { ...made, ...(untitled.length && { untitled }) }
  } catch (error) {
    // Among the chapters of an earlier export, half of the new ones would be uploaded with them.
    if (!signal.aborted && format !== 'store' && !book.data.lastExport?.chapters?.[format]) keepFinished(work, outDir)
    throw error
  } finally {
    try {
      clearWork(work, outDir)
    } catch {
      // What holds earlier files stays until they are back in their place: the next export tries again.
    }
  }
}

export async function exportBook(studio: StudioCore, pid: unknown, request?: unknown) {
  if (studio.exporting) throw new PersonError('An export is already running. Wait for it, or stop it first.')
  const book = openBook(studio, pid)
  const stop = new AbortController()
  const signal = AbortSignal.any([stop.signal, book.removed])
  studio.exporting = { pid: book.id, stop }
  try {
    return await book.during(run(studio, book, signal, request).finally(() => dropOwnJoins(book)))
  } catch (error) {
    throw signal.aborted ? new PersonError('Export stopped.', { code: 'stopped', cancelled: true }) : error
  } finally {
    noteEnded(studio)
    studio.exporting = null
  }
}

export function cancelExport(studio: StudioCore) {
  if (!studio.exporting) return false
  studio.exporting.stop.abort()
  studio.emit('export', { phase: 'Stopping' })
  return true
}
