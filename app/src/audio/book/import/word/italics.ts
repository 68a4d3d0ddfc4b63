// A paragraph may be in italics by its style alone, as Word's own "Quote" is: the converter knows only those of its words.

const STYLE = /<w:style\b[^<>]*w:styleId="([^"]*)"[^<>]*>(.{0,4000}?)<\/w:style>/gs
const DEEPEST_BASE = 10
const HEADS = /<w:name w:val="(?:heading|title|subtitle|toc)\b|<w:outlineLvl\b/i

/** The styles that set an element such as `i`, by themselves or by the one they are based on: their ids and rules. */
export function stylesWith(element: 'i' | 'vanish', styles: string) {
  const setting = new RegExp(`<w:${element}(?: w:val="(?:(0|false|off)|[^"]*)")?\\s*/?>`)
  const rulesOf = new Map([...styles.matchAll(STYLE)].map(([, id, rules]) => [id, rules]))
  const isSet = (id: string, depth = 0): boolean => {
    const rules = rulesOf.get(id) ?? ''
    const [own, off] = setting.exec(rules) ?? []
    if (own) return !off
    const base = /<w:basedOn w:val="([^"]*)"/.exec(rules)?.[1]
    return base !== undefined && depth < DEEPEST_BASE && isSet(base, depth + 1)
  }
  return [...rulesOf].filter(([id]) => isSet(id))
}

/** The ids of the styles that set a story's words in italics. */
const italicStyles = (styles: string) =>
  stylesWith('i', styles).flatMap(([id, rules]) => (HEADS.test(rules) ? [] : [id]))

/** A document whose words say themselves that they are in italics. */
export function withStyledItalics(document: string, styles: string) {
  const used = new Set(italicStyles(styles).filter(id => document.includes(`<w:pStyle w:val="${id}"`)))
  if (!used.size) return document
  let style: string | undefined
  return document.replace(
    /<w:pStyle w:val="([^"]*)"|<w:pPrChange\b|<\/w:p>|<w:r(?: [^<>]*[^/<>])?>(?!\s*<w:rPr>)|<\/w:rPr>/g,
    (found, id?: string) => {
      if (found === '</w:p>') style = undefined
      // What a paragraph was before a change that Word tracks comes after what it is.
      else if (found.startsWith('<w:p')) style ??= id ?? ''
      else if (used.has(style ?? '')) return found === '</w:rPr>' ? `<w:i/>${found}` : `${found}<w:rPr><w:i/></w:rPr>`
      return found
    },
  )
}
