// Word's own headings are known by their names. Templates bring others, such as "Chapter Title", which are based on one of
// them or only have its level in the outline.

const STYLE = /<w:style\b[^<>]*w:styleId="([^"]*)"[^<>]*>(.{0,4000}?)<\/w:style>/gs
const DEEPEST_BASE = 10
const HIGHEST_LEVEL = 2

const attribute = (rules: string, element: string) =>
  new RegExp(String.raw`<w:${element}\b[^<>]*w:val="([^"]*)"`).exec(rules)?.[1]

/** The ids of such styles, with the id of the heading that each is like. */
function headingsOfTemplates(styles: string) {
  const rulesOf = new Map([...styles.matchAll(STYLE)].map(([, id, rules]) => [id, rules]))
  const isNamed = (rules: string) => /^heading/i.test(attribute(rules, 'name') ?? '')
  const levelOf = (id: string, depth = 0): number => {
    const rules = rulesOf.get(id) ?? ''
    const level = attribute(rules, 'outlineLvl') ?? /^heading ([1-9])$/i.exec(attribute(rules, 'name') ?? '')?.[1]
    if (level !== undefined) return Number(level) - (attribute(rules, 'outlineLvl') === undefined ? 1 : 0)
    const base = attribute(rules, 'basedOn')
    return base === undefined || depth > DEEPEST_BASE ? Number.POSITIVE_INFINITY : levelOf(base, depth + 1)
  }
  return new Map(
    [...rulesOf].flatMap(([id, rules]) => {
      const level = isNamed(rules) || /^heading/i.test(id) ? Number.POSITIVE_INFINITY : levelOf(id)
      return level <= HIGHEST_LEVEL ? [[id, `Heading${level + 1}`] as const] : []
    }),
  )
}

/** A document with the headings of its template set as Word's own, each with its own style beside it. */
export function withWordsHeadings(document: string, styles: string) {
  const like = headingsOfTemplates(styles)
  if (!like.size) return document
  return document.replace(/(<w:pStyle w:val=")([^"]*)(?=")/g, (found, start: string, id: string) =>
    like.has(id) ? `${start}${like.get(id)}" w:own="${id}` : found,
  )
}
