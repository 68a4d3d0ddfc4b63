// A text that went on changing in two places since they parted: what was changed in only one of them is taken from there.

import { matchTexts } from './quote-keys.ts'

/** A stretch of the old list, and what stands in its place now. */
interface Edit {
  from: number
  to: number
  now: readonly string[]
}

function editsOf(base: readonly string[], now: readonly string[]) {
  const edits: Edit[] = []
  let [from, at] = [0, 0]
  for (const [n, place] of [...matchTexts(base, now), [base.length, now.length] as const]) {
    if (from < n || at < place) edits.push({ from, to: n, now: now.slice(at, place) })
    from = n + 1
    at = place + 1
  }
  return edits
}

const overlap = (a: Pick<Edit, 'from' | 'to'>, b: Edit) => a.from < b.to && b.from < a.to

/** A stretch of the old list as one side has it now. */
function stretch(base: readonly string[], edits: readonly Edit[], from: number, to: number) {
  const items: string[] = []
  let at = from
  for (const edit of edits) {
    items.push(...base.slice(at, edit.from), ...edit.now)
    at = edit.to
  }
  return [...items, ...base.slice(at, to)]
}

type Settle = (base: readonly string[], own: readonly string[], theirs: readonly string[]) => readonly string[]

/** `settle` gives what becomes of a stretch that both sides changed, each in its own way. */
function merged(base: readonly string[], own: readonly string[], theirs: readonly string[], settle: Settle) {
  const mine = editsOf(base, own)
  const others = editsOf(base, theirs)
  const items: string[] = []
  let at = 0
  while (mine.length || others.length) {
    const { from, to } = [...mine.slice(0, 1), ...others.slice(0, 1)].reduce((a, b) =>
      b.from < a.from || (b.from === a.from && b.to < a.to) ? b : a,
    )
    const both = { from, to }
    const taken: [Edit[], Edit[]] = [[], []]
    // An edit may reach into the next one of the other side, and that into a further one.
    for (let grows = true; grows; ) {
      grows = false
      for (const [side, edits] of [mine, others].entries())
        while (edits.length && (overlap(both, edits[0]) || (edits[0].from === from && edits[0].to === to))) {
          const edit = edits.shift()!
          taken[side].push(edit)
          both.to = Math.max(both.to, edit.to)
          grows = true
        }
    }
    const [here, there] = taken.map(edits => stretch(base, edits, from, both.to))
    const isSame = here.length === there.length && here.every((item, n) => item === there[n])
    items.push(...base.slice(at, from))
    if (!taken[1].length || isSame) items.push(...here)
    else if (!taken[0].length) items.push(...there)
    else items.push(...settle(base.slice(from, both.to), here, there))
    at = both.to
  }
  return [...items, ...base.slice(at)]
}

const cutter = new Intl.Segmenter('und', { granularity: 'sentence' })
const BREAK = '\n\n'

/** Sentences, the blanks between them and the ends of paragraphs: joined they are the text again. */
const sentencesOf = (paragraphs: readonly string[]) =>
  paragraphs.flatMap((paragraph, n) => [
    ...(n ? [BREAK] : []),
    ...Array.from(cutter.segment(paragraph)).flatMap(({ segment }) => {
      const sentence = segment.trimEnd()
      return [sentence, segment.slice(sentence.length)].filter(Boolean)
    }),
  ])

/**
 * The paragraphs of `own` with the changes made from `base` to `theirs`. Where both changed the same sentence, `own` is
 * kept.
 */
export const mergeParagraphs = (base: readonly string[], own: readonly string[], theirs: readonly string[]) =>
  merged(base, own, theirs, (was, here, there) =>
    merged(sentencesOf(was), sentencesOf(here), sentencesOf(there), (_, mine) => mine)
      .join('')
      .split(BREAK)
      .filter(paragraph => paragraph.trim()),
  )
