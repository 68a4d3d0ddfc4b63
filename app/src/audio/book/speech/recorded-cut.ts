// The rules that cut a paragraph into lines have changed since some books were recorded. A paragraph whose recordings
// still fit keeps the lines they were made for, so that nothing is recorded twice; all others are cut as of now.

import {
  buildLines,
  type CutLine,
  type LineOptions,
  quoteParts,
  type Segment,
  saidIn,
  segmentsBefore,
  segmentsOf,
} from './segment.ts'

/** Any paragraph that the first rules cut otherwise than the second holds one of these; most hold none. */
const MAY_DIFFER =
  /’\d|:\s*["“‘«„»]|(?:^|[^\p{L}\p{N}])(?:\p{Ll}|\d\d?|Hrn?|Frl|Dhr|Mevr|Lic|Dott|Sig|Sra|Srta|Dra)\.\s/iu

/** What the second rules cut otherwise than those of now holds one of these. */
const UNSPACED = /[「『。！？]/
const mayDiffer = (paragraph: string) => MAY_DIFFER.test(paragraph) || UNSPACED.test(paragraph)

const lengthOf = (segments: readonly Segment[]) => segments.map(({ text }) => text.replace(/\s+/g, '').length)

/** For each piece that a paragraph was cut into before, the one that it begins in now; null when all is as it was. */
function piecesNow(paragraph: string, rules: 1 | 2) {
  if (!mayDiffer(paragraph)) return null
  const [before, now] = [segmentsBefore(paragraph, rules), segmentsOf(paragraph)]
  if (before.length === now.length && before.every(({ text }, n) => text === now[n].text)) return null
  const lengths = lengthOf(now)
  let [start, piece, end] = [0, 0, lengths[0]]
  return lengthOf(before).map(length => {
    while (start >= end && piece < now.length - 1) end += lengths[++piece]
    start += length
    return piece
  })
}

/** Brings the places of lines that were cut by the first or the second rules up to date. */
export function placesNow<T extends Pick<CutLine, 'refs'>>(
  lines: readonly T[],
  paragraphs: readonly string[],
  rules: 1 | 2,
) {
  const pieces = new Map(paragraphs.flatMap((text, para) => [[para, piecesNow(text, rules)] as const]))
  for (const line of lines) {
    const places = line.refs.map(({ para, seg }) => ({ para, seg: pieces.get(para)?.[seg] ?? seg }))
    line.refs = places.filter(({ para, seg }, n) => para !== places[n - 1]?.para || seg !== places[n - 1]?.seg)
  }
}

/** What a line says and who says it, as one text; a set of them tells what is recorded. */
export const sayingOf = ({ text, voice }: Pick<CutLine, 'text' | 'voice'>) => `${voice}\0${saidIn(text)}`

const areIn = (recorded: ReadonlySet<string>, lines: readonly CutLine[]) =>
  lines.every(line => recorded.has(sayingOf(line)))

/** Whether a speech that the second rules took for narration has a speaker by now. */
function isSpoken(paragraph: string, { speakerOf }: LineOptions) {
  if (!speakerOf) return false
  const known = Math.max(...segmentsBefore(paragraph, 2).map(({ q }) => q))
  return quoteParts(paragraph).some(({ q, text }) => q > known && '「『'.includes(text[0]) && speakerOf(0, q, text))
}

/** The lines that a paragraph was recorded in, if they are no longer those of now. */
function recordedLines(paragraph: string, options: LineOptions, recorded: ReadonlySet<string>) {
  if (UNSPACED.test(paragraph) && isSpoken(paragraph, options)) return null
  const { speakerOf, names } = options
  const cutBy = (rules: 1 | 2) => {
    const lines = buildLines([paragraph], { speakerOf, segments: text => segmentsBefore(text, rules) })
    if (!lines.length || !areIn(recorded, lines)) return null
    placesNow(lines, [paragraph], rules)
    return lines
  }
  const before = (UNSPACED.test(paragraph) && cutBy(2)) || cutBy(1)
  if (!before || !speakerOf) return before
  // Words that were taken for a speaker's label, so that nobody ever said them.
  const pieces = segmentsOf(paragraph)
  const unsaid = buildLines([paragraph], { speakerOf, names, noMerge: true }).filter(
    ({ refs }) => pieces[refs[0].seg].kind === 'label',
  )
  return [...before, ...unsaid].sort((a, b) => a.refs[0].seg - b.refs[0].seg)
}

/** Whether all of a paragraph is recorded by these speakers, in the lines of now or of before. */
export const isRecordedBy = (paragraph: string, options: LineOptions, recorded: ReadonlySet<string>) =>
  areIn(recorded, buildLines([paragraph], options)) || recordedLines(paragraph, options, recorded) !== null

/** Cuts a chapter into lines as of now, but for the paragraphs that are recorded as they were cut before. */
export function cutAgain(paragraphs: readonly string[], options: LineOptions, recorded: ReadonlySet<string>) {
  const now = buildLines(paragraphs, options)
  if (!recorded.size) return now
  const cut: CutLine[][] = paragraphs.map(() => [])
  for (const line of now) cut[line.refs[0].para].push(line)
  const { speakerOf } = options
  return cut.flatMap((lines, para) => {
    if (!mayDiffer(paragraphs[para]) || areIn(recorded, lines)) return lines
    const here = {
      ...options,
      speakerOf: speakerOf && ((_: number, q: number, text: string) => speakerOf(para, q, text)),
    }
    const kept = recordedLines(paragraphs[para], here, recorded)
    return kept?.map(line => ({ ...line, refs: line.refs.map(({ seg }) => ({ para, seg })) })) ?? lines
  })
}
