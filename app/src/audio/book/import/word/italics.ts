// A paragraph may be in italics by its style alone, as Word's own "Quote" is: the converter knows only those of its words.

const STYLE = /<w:style\b(?=[^<>]*w:type="paragraph")[^<>]*w:styleId="([^"]*)"[^<>]*>(.{0,4000}?)<\/w:style>/gs
const DEEPEST_BASE = 10
const HEADS = /<w:name w:val="(?:heading|title|subtitle|toc)\b|<w:outlineLvl\b/i

/** The ids of the styles that set a story's words in italics. */
function italicStyles(styles: string) {
  const rulesOf = new Map([...styles.matchAll(STYLE)].map(([, id, rules]) => [id, rules]))
  const isItalic = (id: string, depth = 0): boolean => {
    const rules = rulesOf.get(id) ?? ''
    const [own, off] = /<w:i(?: w:val="(?:(0|false|off)|[^"]*)")?\s*\/>/.exec(rules) ?? []
    if (own) return !off
    const base = /<w:basedOn w:val="([^"]*)"/.exec(rules)?.[1]
    return base !== undefined && depth < DEEPEST_BASE && isItalic(base, depth + 1)
  }
  return [...rulesOf].flatMap(([id, rules]) => (!HEADS.test(rules) && isItalic(id) ? [id] : []))
}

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
