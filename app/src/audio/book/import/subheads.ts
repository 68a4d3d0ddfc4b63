// Each heading begins a chapter, which is right for novels. The recipes of a cookbook and the chapters of a guide have
// headings of their own inside, which stay where they belong.

import { countWords } from '../../../common/every-script.ts'
import { hasHeadingForm, isBareNumeral } from '../cleanup/headings.ts'
import { keyOf } from '../cleanup/titles.ts'
import { paragraphsOf } from './html-text.ts'
import { BLANK, type Dress } from './marks.ts'
import { asUnmarked } from './text.ts'
import { isGreaterPart } from './textform.ts'

const LEAST_REPEATED = 3
/** Under most subheads stand fewer words; what tells more is a chapter, such as Anna's in each summer. */
const LEAST_CHAPTER = 400
/** So many tell what the others are. */
const ENOUGH = 50

interface Heading {
  /** Its place among the paragraphs. */
  at: number
  words: string
  level: number
  /** The nearest one above it that is greater. */
  parent?: Heading
}

/** What counts chapters has its own way to join the name under it. */
const isCounted = ({ words }: Heading) => isGreaterPart(words) || isBareNumeral(words) || hasHeadingForm(words)

function headingsOf(paragraphs: readonly string[], levels: ReadonlyMap<number, number>) {
  const open: Heading[] = []
  return [...levels].map(([at, level]) => {
    while (open.length && open.at(-1)!.level >= level) open.pop()
    const heading: Heading = { at, level, words: paragraphs[at].slice(2), parent: open.at(-1) }
    open.push(heading)
    return heading
  })
}

/** Those that come again and again, once under each greater one: "Ingredients", "Method". */
function repeated(headings: readonly Heading[], isLong: (heading: Heading) => boolean) {
  const named = new Map<string, Heading[]>()
  for (const heading of headings) {
    const key = `${heading.level} ${keyOf(heading.words)}`
    const known = named.get(key)
    if (known) known.push(heading)
    else named.set(key, [heading])
  }
  const found = [...named.values()].flatMap(all => {
    const parents = new Set(all.flatMap(({ parent }) => (parent && !isCounted(parent) ? parent : [])))
    return all.length >= LEAST_REPEATED && parents.size === all.length ? all : []
  })
  const areChapters = (level: number) => {
    const all = found.filter(heading => heading.level === level).slice(0, ENOUGH)
    return all.filter(isLong).length * 2 >= all.length
  }
  const levels = new Set([1, 2, 3].filter(level => !areChapters(level)))
  return new Set(found.filter(({ level }) => levels.has(level)))
}

/**
 * A whole book's HTML as `htmlToText` gives it, its chapters' own headings being lines of them. `told` gives the words of
 * a paragraph that only stands for them.
 */
export function bookText(html: Node | string, dress?: Dress, told = (paragraph: string) => paragraph) {
  const levels = new Map<number, number>()
  const paragraphs = paragraphsOf(html, { dress, levels })
  const headings = headingsOf(paragraphs, levels)
  const next = new Map(headings.map(({ at }, n) => [at, headings[n + 1]?.at ?? paragraphs.length]))
  const isLong = ({ at }: Heading) => {
    let words = 0
    for (let n = at + 1; n < next.get(at)! && words < LEAST_CHAPTER; n++) words += countWords(told(paragraphs[n]))
    return words >= LEAST_CHAPTER
  }
  const inside = repeated(headings, isLong)
  for (const { at, words } of inside) paragraphs[at] = asUnmarked(dress && !/[*_]/.test(words) ? `**${words}**` : words)
  // An audiobook's next step shows each heading without text, and one tick brings it back.
  if (!dress) return paragraphs.join('\n\n')

  const chapters = headings.filter(heading => !inside.has(heading))
  const ofLevel = (level: number) => chapters.filter(heading => heading.level === level).length
  const shared = new Set([1, 2, 3].filter(level => ofLevel(level) > 1))
  const gone = new Set<number>()
  for (const [n, heading] of chapters.entries()) {
    const above = chapters[n - 1]
    // A section's name right over that of its first piece. The only one of its kind is the book's own.
    if (!above || above !== heading.parent) continue
    if (paragraphs.slice(above.at + 1, heading.at).some(between => told(between).replaceAll(BLANK, '').trim())) continue
    if (!shared.has(above.level) || isCounted(above) || isCounted(heading)) continue
    if (keyOf(above.words) === keyOf(heading.words)) continue
    paragraphs[heading.at] = `${paragraphs[above.at]} — ${heading.words}`
    gone.add(above.at)
  }
  return paragraphs.filter((_, at) => !gone.has(at)).join('\n\n')
}
