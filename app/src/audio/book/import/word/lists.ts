// The numbers of numbered lists stand in no text of a Word file, nor do the dashes of what Word took for a list: it sets
// them as it shows the page.

import { hasSquareLetters } from '../../../../common/language/every-script.ts'
import { countIn } from '../../cleanup/chapter-numbers.ts'
import { ITEM_SIGN } from '../plain/text.ts'

const NUMBERING = /<w:numPr>(?:(?!<\/w:numPr>).){0,300}<\/w:numPr>/s
const SETTINGS = /<w:pPr>(.{0,2000}?)<\/w:pPr>/gs
/** How a paragraph was set before a change that is tracked. */
export const OLD_SETTINGS = /<w:pPrChange\b[^<>]*>.{0,4000}?<\/w:pPrChange>/gs
const DEEPEST = 9
/** A number alone, in one of the ways to write it. */
const IS_BARE = /^[^\p{L}]*(?:%\d[^\p{L}]*)+$/u
/** Within so many signs a paragraph with any text begins it. */
const LONGEST_SETTINGS = 20_000

const setting = (element: string) => new RegExp(String.raw`<w:${element}\b[^<>]*w:val="([^"]*)"`)
const FORMS = {
  start: setting('start'),
  numFmt: setting('numFmt'),
  lvlText: setting('lvlText'),
  abstractNumId: setting('abstractNumId'),
  pStyle: setting('pStyle'),
  numId: setting('numId'),
  ilvl: setting('ilvl'),
  suff: setting('suff'),
}
const TEMPLATES_OWN = /<w:pStyle\b[^<>]*w:own="([^"]*)"/
const settingOf = (xml: string, element: keyof typeof FORMS) => FORMS[element].exec(xml)?.[1]

const letters = (n: number) => String.fromCharCode(97 + ((n - 1) % 26)).repeat(Math.ceil(n / 26))
const ROMAN = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
})
function roman(n: number) {
  let [left, out] = [n, '']
  for (const [sign, worth] of ROMAN) for (; left >= worth; left -= worth) out += sign
  return out
}

const HAN = '零一二三四五六七八九'
/** 十二, 一百零五 */
const han = (n: number) =>
  Array.from(
    String(n),
    (digit, at) => HAN[Number(digit)] + (Number(digit) ? ['', '十', '百', '千'][String(n).length - at - 1] : ''),
  )
    .join('')
    .replace(/零+(?=零|$)/g, '')
    .replace(/^一十/, '十')

/** How a list counts; other bullets than dashes say nothing. */
const WRITTEN = new Map<string, (n: number) => string>([
  ['decimal', String],
  ['decimalZero', n => String(n).padStart(2, '0')],
  ['lowerLetter', letters],
  ['upperLetter', n => letters(n).toUpperCase()],
  ['lowerRoman', roman],
  ['upperRoman', n => roman(n).toUpperCase()],
  ['decimalFullWidth', String],
  ['cardinalText', String],
  ['ideographDigital', n => Array.from(String(n), digit => (digit === '0' ? '〇' : HAN[Number(digit)])).join('')],
  ...[
    'chineseCounting',
    'chineseCountingThousand',
    'taiwaneseCounting',
    'taiwaneseCountingThousand',
    'japaneseCounting',
  ].map(name => [name, han] as const),
])

/** Among the bullets those of speech, one of them as a typeface of signs has it. */
const DASH = /^[-–—\uf02d]$/

interface Level {
  start: number
  write?: (n: number) => string
  text: string
  /** The paragraph follows it without a blank. */
  isTight: boolean
}

function listsIn(numbering: string) {
  const levels = new Map<string, Level[]>()
  for (const [, id, rules] of numbering.matchAll(
    /<w:abstractNum\b[^<>]*w:abstractNumId="(\d+)"[^<>]*>(.*?)<\/w:abstractNum>/gs,
  )) {
    const found: Level[] = []
    for (const [, at, level] of rules.matchAll(/<w:lvl\b[^<>]*w:ilvl="(\d)"[^<>]*>(.*?)<\/w:lvl>/gs)) {
      const text = settingOf(level, 'lvlText') ?? ''
      found[Number(at)] = {
        start: Number(settingOf(level, 'start') ?? 1),
        write: DASH.test(text) ? String : WRITTEN.get(settingOf(level, 'numFmt') ?? ''),
        text: text.replace('\uf02d', '–'),
        isTight: settingOf(level, 'suff') === 'nothing',
      }
    }
    levels.set(id, found)
  }
  const lists = new Map<string, { kind: string; restarts: Map<number, number> }>()
  for (const [, id, rules] of numbering.matchAll(/<w:num\b[^<>]*w:numId="(\d+)"[^<>]*>(.*?)<\/w:num>/gs)) {
    const overrides = rules.matchAll(
      /<w:lvlOverride\b[^<>]*w:ilvl="(\d)"[^<>]*>\s*<w:startOverride\b[^<>]*w:val="(\d+)"/g,
    )
    const restarts = new Map([...overrides].map(([, at, start]) => [Number(at), Number(start)] as const))
    lists.set(id, { kind: settingOf(rules, 'abstractNumId') ?? '', restarts })
  }
  return { levels, lists }
}

/** The styles that number their paragraphs, such as "List Number". */
const numberedStyles = (styles: string) =>
  new Map(
    [...styles.matchAll(/<w:style\b[^<>]*w:styleId="([^"]*)"[^<>]*>(.{0,4000}?)<\/w:style>/gs)].flatMap(
      ([, id, rules]) => {
        const found = NUMBERING.exec(rules)?.[0]
        return found ? [[id, found] as const] : []
      },
    ),
  )

/** "一天，" and "第一次", while "第一章" and "1." are set apart whatever their list says. */
const beginsSentence = (number: string) => hasSquareLetters(number) && !countIn(number)

/** Whether a list's form says more than a number: "第%1章", "Chapter %1", "-". */
export const saysMore = (form: string) => !IS_BARE.test(form)

/**
 * A document whose numbered paragraphs begin with their numbers as text, where `isWanted` takes their form; `headings` are
 * the ids of heading styles.
 */
export function withListNumbers(
  document: string,
  numbering: string,
  styles: string,
  headings: ReadonlySet<string>,
  isWanted = (_form: string) => true,
) {
  if (!numbering) return document
  const { levels, lists } = listsIn(numbering)
  const ofStyles = numberedStyles(styles)
  if (!ofStyles.size && !document.includes('<w:numPr>')) return document
  /** Where each kind of list stands, level by level: lists of a kind go on with one count unless they begin anew. */
  const counts = new Map<string, number[]>()
  const begun = new Set<string>()

  return document.replace(OLD_SETTINGS, '').replace(SETTINGS, (whole, settings: string, at: number, text: string) => {
    const style = settingOf(settings, 'pStyle') ?? ''
    const own = NUMBERING.exec(settings)?.[0]
    // A template's heading may count otherwise than the one that it is like, or not at all.
    const ofStyle = ofStyles.get(TEMPLATES_OWN.exec(settings)?.[1] ?? style) ?? ofStyles.get(style) ?? ''
    const rules = own ?? ofStyle
    const id = settingOf(rules, 'numId') ?? settingOf(ofStyle, 'numId')
    const list = id ? lists.get(id) : undefined
    // A paragraph that was deleted with changes tracked is not counted.
    if (!list || settings.includes('<w:del ')) return whole
    const depth = Math.min(DEEPEST - 1, Number(settingOf(rules, 'ilvl') ?? 0))
    const kind = levels.get(list.kind) ?? []
    const count = counts.get(list.kind) ?? []
    counts.set(list.kind, count)
    const restart = begun.has(`${id} ${depth}`) ? undefined : list.restarts.get(depth)
    begun.add(`${id} ${depth}`)
    count[depth] = restart ?? (count[depth] ?? (kind[depth]?.start ?? 1) - 1) + 1
    count.length = depth + 1
    const { write, text: form = '', isTight } = kind[depth] ?? {}
    const rest = text.slice(at, at + LONGEST_SETTINGS)
    const isHeading = headings.has(style) || /^heading/i.test(style)
    const isEmpty = !rest.slice(0, rest.indexOf('</w:p>')).includes('<w:t')
    // The number may be all that a heading says, a dash tells nothing of it.
    if (!write || !form || (isEmpty ? !isHeading : !isWanted(form)) || (isHeading && DASH.test(form))) return whole
    const number = form.replace(/%(\d)/g, (_, level: string) => {
      const n = Number(level) - 1
      return (kind[n]?.write ?? String)(count[n] ?? kind[n]?.start ?? 1)
    })
    const plain = own ? whole.replace(NUMBERING, '') : whole
    const sign = !isHeading && (IS_BARE.test(form) || DASH.test(form)) ? ITEM_SIGN : ''
    return `${plain}<w:r><w:t xml:space="preserve">${sign}${number}${isTight && beginsSentence(number) ? '' : ' '}</w:t></w:r>`
  })
}

const TAGS = String.raw`(?:<w:instrText\b[^<>]*>[^<]*</w:instrText>|<(?!/w:p>|w:instrText\b)[^<>]*>){0,60}`
/**
 * The tab before a page number at a paragraph's end, as contents pages have it; tabs are folded to spaces later. Word
 * writes between the two which page it means.
 */
export const PAGE_TAB = new RegExp(String.raw`<w:(?:tab|ptab)\b[^<>]*>(?=${TAGS}\p{Nd}{1,4}${TAGS}</w:p>)`, 'gu')
