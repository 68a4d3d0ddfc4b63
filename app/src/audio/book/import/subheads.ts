// Each heading begins a chapter, which is right for novels. The recipes of a cookbook and the chapters of a guide have
// headings of their own inside, which stay where they belong.

import { hasHeadingForm, isBareNumeral } from '../cleanup/headings.ts'
import { keyOf } from '../cleanup/titles.ts'
import { paragraphsOf } from './html-text.ts'
import { BLANK, type Dress } from './marks.ts'
import { asUnmarked } from './text.ts'
import { isGreaterPart } from './textform.ts'

const LEAST_REPEATED = 3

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
function repeated(headings: readonly Heading[]) {
  const named = new Map<string, Heading[]>()
  for (const heading of headings) {
    const key = `${heading.level} ${keyOf(heading.words)}`
    named.set(key, [...(named.get(key) ?? []), heading])
  }
  return new Set(
    [...named.values()].flatMap(all => {
      const parents = new Set(all.flatMap(({ parent }) => (parent && !isCounted(parent) ? parent : [])))
      return all.length >= LEAST_REPEATED && parents.size === all.length ? all : []
    }),
  )
}

/**
 * A whole book's HTML as `htmlToText` gives it, its chapters' own headings being lines of them. `told` gives the words of
 * a paragraph that only stands for them.
 */
export function bookText(html: Node | string, dress?: Dress, told = (paragraph: string) => paragraph) {
  const levels = new Map<number, number>()
  const paragraphs = paragraphsOf(html, { dress, levels })
  const headings = headingsOf(paragraphs, levels)
  const inside = repeated(headings)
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
