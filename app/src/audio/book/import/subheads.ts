// Each heading begins a chapter, which is right for novels. The recipes of a cookbook and the chapters of a guide have
// headings of their own inside, which stay where they belong.

import { allPhrases } from '../../../common/language/book-phrases.ts'
import { countWords } from '../../../common/language/every-script.ts'
import { hasHeadingForm, isBareNumeral, isBookHead, isGreaterPart, isHeading } from '../cleanup/headings.ts'
import { countOf } from '../cleanup/set-names.ts'
import { keyOf } from '../cleanup/titles.ts'
import { paragraphsOf } from './html-text.ts'
import { BLANK, type Dress } from './marks.ts'
import { asUnmarked, hasWords } from './text.ts'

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

const isNumbered = ({ words }: Heading) =>
  countOf(words) > 0 && !isBookHead(words) && (hasHeadingForm(words) || isHeading(words))

/** The level on which a book counts its chapters from one on, in each part anew or not; 0 where it doesn't. */
function countedLevel(headings: readonly Heading[]) {
  const countsOn = ({ words }: Heading, n: number, all: readonly Heading[]) =>
    countOf(words) === 1 || (n > 0 && countOf(words) === countOf(all[n - 1].words) + 1)
  const isCounted = (level: number) => {
    const all = headings.filter(heading => heading.level === level && isNumbered(heading))
    return all.length >= LEAST_REPEATED && all.every(countsOn)
  }
  return [1, 2].find(isCounted) ?? 0
}

/** "Chapter 4", "第4章" */
const NAMES = allPhrases().map(({ chapter }) => chapter.toLowerCase().split('{n}'))
const isNamedChapter = ({ words }: Heading) =>
  NAMES.some(name => name.every(word => words.toLowerCase().includes(word.trim())))
/** 1.1 The Harbour */
const SECTION = /^\d+\.\d/
/** A part has a motto at most, over its chapters. */
const LEAST_LEAD = 50

/**
 * The headings inside numbered chapters, as histories and guides have them: no chapter holds chapters. A part does, which
 * may have a mere number: "II", "2. Summer". `textBetween` is what stands from one heading to another.
 */
function sections(headings: readonly Heading[], textBetween: (above: Heading, heading: Heading) => string) {
  const level = countedLevel(headings)
  const inside = new Map<Heading, Heading[]>()
  for (const heading of level ? headings : []) {
    let chapter = heading.parent
    while (chapter && chapter.level > level) chapter = chapter.parent
    if (!chapter || heading.level <= level || isBookHead(chapter.words) || isCounted(heading)) continue
    inside.set(chapter, [...(inside.get(chapter) ?? []), heading])
  }
  for (const [chapter, all] of inside) {
    const [first] = all
    // The only one of its kind, right under a chapter's number, names it.
    const isName = !textBetween(chapter, first) && all.filter(({ level }) => level === first.level).length === 1
    if (isName) all.shift()
    if (!all.length) inside.delete(chapter)
  }
  const numbered = [...inside].filter(([chapter]) => isNumbered(chapter))
  const named = numbered.filter(
    ([chapter, [first]]) =>
      isNamedChapter(chapter) || SECTION.test(first.words) || hasWords(textBetween(chapter, first), LEAST_LEAD),
  )
  if (named.length * 2 < numbered.length) return []
  const chapters = headings.filter(heading => heading.level === level && isNumbered(heading))
  const isUsual = (level: number) =>
    chapters.filter(chapter => inside.get(chapter)?.some(heading => heading.level === level)).length * 2 >=
    chapters.length
  const usual = [2, 3].filter(isUsual)
  return [...inside.values()].flat().filter(({ level }) => usual.includes(level))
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
  const textBetween = (above: Heading, { at }: Heading) => {
    const between = paragraphs.slice(above.at + 1, at).map(told)
    return between.join('\n').replaceAll(BLANK, '').trim()
  }
  const inside = new Set([...repeated(headings, isLong), ...sections(headings, textBetween)])
  // Underscores make bold too, while the check takes a line between stars for what an AI left behind.
  for (const { at, words } of inside) paragraphs[at] = asUnmarked(dress && !/[*_]/.test(words) ? `__${words}__` : words)
  // An audiobook's next step shows each heading without text, and one tick brings it back.
  if (!dress) return paragraphs.join('\n\n')

  const chapters = headings.filter(heading => !inside.has(heading))
  const ofLevel = (level: number) => chapters.filter(heading => heading.level === level).length
  const shared = new Set([1, 2, 3].filter(level => ofLevel(level) > 1))
  const gone = new Set<number>()
  for (const [n, heading] of chapters.entries()) {
    const above = chapters[n - 1]
    // A section's name right over that of its first piece. The only one of its kind is the book's own.
    if (!above || above !== heading.parent || textBetween(above, heading)) continue
    if (!shared.has(above.level) || isCounted(above) || isCounted(heading)) continue
    if (keyOf(above.words) === keyOf(heading.words)) continue
    paragraphs[heading.at] = `${paragraphs[above.at]} — ${heading.words}`
    gone.add(above.at)
  }
  return paragraphs.filter((_, at) => !gone.has(at)).join('\n\n')
}
