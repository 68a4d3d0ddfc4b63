import { endsSentence } from '../../../common/language/every-script.ts'

/** Marks that are no numbers: they stand once behind a word, and once before the note that is set under its paragraph. */
const SIGN = String.raw`\*{1,3}|[†‡§]|\[[A-Za-z*†‡]\]`
const NOTE = new RegExp(String.raw`^\s*(${SIGN})\s*(?=["“‘(]?\p{L})`, 'u')
const MARK = new RegExp(String.raw`(?<=\p{L}[.,;:!?’”)"]{0,3})(${SIGN})(?=$|[\s,;:!?’”)"—–]|\.(?:\s|$))`, 'gu')
/** A page's worth of paragraphs. */
const FARTHEST = 12

/** Takes out notes under a star, a dagger or a letter, with their marks. A sign that comes twice is an author's italics. */
export function withoutStarredNotes(paragraphs: readonly string[]) {
  const kept: (string | null)[] = [...paragraphs]
  const notes: string[] = []
  for (const [n, paragraph] of paragraphs.entries()) {
    const sign = NOTE.exec(paragraph)?.[1]
    if (!sign || paragraph.split(sign).length !== 2 || !endsSentence(paragraph)) continue
    // Several in a row are the points of a list.
    if ([n - 1, n + 1].some(beside => NOTE.exec(paragraphs[beside] ?? '')?.[1] === sign)) continue
    for (let from = n - 1; from >= Math.max(0, n - FARTHEST); from--) {
      const text = kept[from] ?? ''
      const marks = [...text.matchAll(MARK)].filter(([, mark]) => mark === sign)
      if (marks.length !== 1 || text.split(sign).length !== 2) continue
      kept[from] = text.slice(0, marks[0].index) + text.slice(marks[0].index + sign.length)
      kept[n] = null
      notes.push(paragraph.replace(/\s+/g, ' ').trim().slice(0, 90))
      break
    }
  }
  return { kept: kept.filter(paragraph => paragraph !== null), notes }
}

const OPENED = /\[\s*footnote\s+([a-z*†‡]{1,2})\s*:/gi
const IN_BRACKETS = /(?<=[\p{L}.,;:!?’”)"])\[([A-Za-z*†‡]{1,2})\]/gu

/** Takes out the marks of notes that are set as "[Footnote A: …]". */
export function withoutOpenedMarks(text: string) {
  const opened = new Set(Array.from(text.matchAll(OPENED), ([, sign]) => sign))
  if (!opened.size) return { text, count: 0 }
  let count = 0
  const clean = text.replace(IN_BRACKETS, (mark, sign: string) => {
    if (!opened.has(sign)) return mark
    count++
    return ''
  })
  return { text: clean, count }
}
