// The sentences of a book's voice tabs that are worked out from its figures, and the lists that they rank.

import { plural } from '../../../../common/text.ts'
import { ownVoice } from '../../../book/project/own-voice.ts'
import type {
  BookRecord,
  EngineEstimate,
  Member,
  MisreadWord,
  Preview,
  ScanResult,
  VoiceRow,
} from '../../../studio/types.ts'
import { dotted, fmtDur, fmtNum } from '../../kit/format.ts'
import { capital, toldGender } from '../../voices/voice-words.ts'

// Engines

const timeOf = (minutes: number | null) => fmtDur((minutes ?? 0) * 60)

const KIND_WORDS = { fast: 'fast', expressive: 'most expressive', online: '' }

export const engineOption = (name: string, estimate?: EngineEstimate) =>
  dotted(
    name,
    estimate && KIND_WORDS[estimate.kind],
    estimate?.minutes && `about ${timeOf(estimate.minutes)} for this book here`,
  )

function otherWay(own: EngineEstimate, engines: readonly EngineEstimate[]) {
  const wanted = own.kind === 'fast' ? 'expressive' : 'fast'
  const other = engines.find(({ kind, minutes, fits }) => kind === wanted && minutes && fits)
  if (!other) return ''
  const [manner, joined] = wanted === 'expressive' ? ['more expressive', 'but'] : ['plainer', 'and']
  const time = timeOf(other.minutes)
  const takes =
    own.minutes && timeOf(own.minutes) === time ? ', in about the same time' : ` ${joined} take about ${time}`
  return ` ${other.name} would be ${manner}${takes}.`
}

/** Where an engine sends the book's words; '' for one on this computer. */
export function sentWords(engine: string, name: string) {
  if (engine === 'edge') return 'Online: your text is sent to Microsoft.'
  return engine.startsWith('service:') ? `Online: your text is sent to ${name}.` : ''
}

/** '' for an engine without an estimate. */
export function engineNote(engine: string, estimates: { words: number; engines: readonly EngineEstimate[] } | null) {
  const own = estimates?.engines.find(({ id }) => id === engine)
  if (!estimates || !own) return ''
  const takes = own.minutes
    ? `. This book (${fmtNum(estimates.words)} words) takes about ${timeOf(own.minutes)} to record on this computer, listening back included`
    : ''
  return `${own.tag}${takes}.${otherWay(own, estimates.engines)}`
}

/** Whether the book had this engine before: its voices come back, with what was recorded in them. */
export const hadEngine = ({ voicesWith }: Pick<BookRecord, 'voicesWith'>, engine: string) => !!voicesWith?.[engine]

/** What a switch to an engine means for the sentences that are recorded. */
export function switchWords(data: Pick<BookRecord, 'voicesWith'>, engine: string, recorded: number) {
  const now = `(${fmtNum(recorded)} ${recorded === 1 ? 'is' : 'are'} recorded now). The old recordings stay until then.`
  return hadEngine(data, engine)
    ? `The voices that this book had with it come back, and so does what was recorded in them. Other sentences will need recording again ${now}`
    : `Every sentence will need recording again with the new voices ${now}`
}

// Narrators to compare

const FIRST_COMPARED = 4

/** The narrator, two voices of their gender, and one that differs. */
export function firstCompared(voices: readonly VoiceRow[], narratorId: string | null) {
  const narrator = voices.find(({ id }) => id === narratorId)
  const others = voices.filter(voice => voice !== narrator)
  const ranked = [
    ...others.filter(({ recommended }) => recommended),
    ...others.filter(({ recommended }) => !recommended),
  ]
  const alike = ranked.filter(({ gender }) => narrator && gender === narrator.gender)
  const unlike = ranked.filter(voice => !alike.includes(voice))
  const order = [narrator ?? [], alike.slice(0, 2), unlike.slice(0, 1), alike.slice(2), unlike.slice(1)]
  return order.flat().slice(0, FIRST_COMPARED)
}

export function comparedWords(voice: VoiceRow) {
  const { accent, gender, description = '' } = voice
  const repeats = description.toLowerCase() === `${accent} ${gender} voice`.toLowerCase()
  return dotted(toldGender(voice), accent, !repeats && description)
}

// Delivery

const NOTICED_TEMPO = 0.03

export function paceWords({ wpm, factor }: { wpm: number; factor: number }) {
  const joined = Math.abs(factor - 1) >= NOTICED_TEMPO ? `; joined at ${Math.round(wpm * factor)}.` : '.'
  return `Recorded at about ${Math.round(wpm)} words a minute${joined} Nothing is recorded again.`
}

/** Andrew, of en-US-AndrewMultilingualNeural and of am_andrew. */
const spokenName = (voice: string) =>
  (voice.split(':')[1] ?? '')
    .replace(/^[ab][fm]_/, '')
    .replace(/^[a-z]{2,3}-(?:[A-Za-z]+-)?[A-Z]{2}-/, '')
    .replace(/(?:Multilingual)?Neural$/, '')

export function dialWords(voice: string, { wpm, dial }: { wpm: number; dial: number }) {
  const name = capital(spokenName(voice)) || 'The narrator'
  const recorded =
    dial === 1
      ? 'That is already a natural pace, so it is recorded as it is.'
      : `It is recorded at ${Math.round(dial * 100)}% of its own speed, so the book sits at the pace chosen above. The voice’s own speed control is used, which sounds cleaner than speeding up the recording afterwards.`
  return `${name} reads at about ${Math.round(wpm)} words a minute on its own, pauses not counted. ${recorded}`
}

export function playingWords({ secs, parts }: Pick<Preview, 'secs' | 'parts'>) {
  const has = (wanted: string, words: string) => (parts.some(({ kind }) => kind === wanted) ? words : '')
  return `Playing ${Math.round(secs)} seconds: ${has('title', 'the chapter title, ')}sentences, a new paragraph${has('scene', ' and a scene break')}. Change a setting to hear it again.`
}

// Characters

const MAIN_LINES = 4
const MOST_MAIN = 10

export const byLines = (cast: readonly Member[]) => [...cast].sort((a, b) => (b.lines ?? 0) - (a.lines ?? 0))

export const linesOf = ({ lines = 0 }: Member) => plural(lines, 'line')

/** Those with a speaking part and no voice of their own. */
export const mainList = ({ cast, settings }: Pick<BookRecord, 'cast' | 'settings'>) =>
  byLines(cast)
    .filter(member => !ownVoice(member, settings.engine) && (member.lines ?? 0) >= MAIN_LINES)
    .slice(0, MOST_MAIN)

export function namesWords(names: readonly string[]) {
  if (names.length > 4) return `${names.slice(0, 3).join(', ')} and ${names.length - 3} others`
  return [names.slice(0, -1).join(', '), names.at(-1)].filter(Boolean).join(' and ')
}

/** What a search that found no character says. */
export function nobodyWords({ hasQuotes, aiUsed }: Pick<ScanResult, 'hasQuotes' | 'aiUsed'>) {
  if (!hasQuotes) return 'No one speaks in quotes in this book, so the narrator reads every line.'
  const way = aiUsed
    ? 'Add the characters in Cast, then say in Studio who speaks.'
    : 'In other languages than English it needs a text AI for that: choose one in Audiobook settings.'
  return `There are quotes in this book, but the app couldn’t tell who says them, so the narrator reads every line. ${way}`
}

export function foundWords(result: Omit<ScanResult, 'summary'>) {
  const { cast, stopped, checked, of, unchecked, aiUsed, unsure } = result
  const found = `Found ${plural(cast.length, 'character')}`
  if (stopped)
    return `Stopped after checking ${fmtNum(checked)} of ${fmtNum(of)} chapters. ${found} so far; the rest of the book uses the app’s own guesses until you carry on.`
  if (!cast.length) return nobodyWords(result)
  const guesses = unsure > 0 ? ' Lines with a “?” are guesses: check them in Studio.' : ''
  const where = unchecked ? ` in ${fmtNum(checked)} of ${fmtNum(of)} chapters` : ''
  return `${found}${aiUsed ? ` (checked with your text AI${where})` : ''}.${guesses}`
}

export function aliasWords({ aliases = [] }: Member) {
  const quoted = aliases.slice(0, 2).map(alias => `“${alias}”`)
  return quoted.length > 0 && `also ${quoted.join(', ')}`
}

// Pronunciations

/** Of the sentences with a word, and whether some of them are recorded as they were. */
export function affectedWords(count: number, areRecorded: boolean) {
  if (!count) return 'Saved.'
  const again = areRecorded ? '; record them again from Chapters or Studio' : ''
  return `${plural(count, 'sentence')} ${count === 1 ? 'uses' : 'use'} it${again}.`
}

export const misreadWords = ({ written, heard: [first], lines }: MisreadWord) =>
  dotted(first && first.toLowerCase() !== written.toLowerCase() && `heard as “${first}”`, plural(lines, 'line'))
