import { randomInt } from 'node:crypto'
import { deflateSync } from 'node:zlib'
import type { PDFFont, PDFPage, PDFRef } from 'pdf-lib'
import { CUTS, type Cut, type Face } from './face.ts'
import { remembering } from './kept.ts'
import { fontkit, PDFDocument, PDFName } from './pdf-libraries.ts'

const NAMES = {
  regular: 'SourceSerif4-Regular',
  italic: 'SourceSerif4-It',
  bold: 'SourceSerif4-Bold',
  bolditalic: 'SourceSerif4-BoldIt',
} satisfies Record<Cut, string>
const CREATOR = 'Quillane Forge'

/** Subsets of one face carry a tag, so that two books joined in one file keep their letters apart. */
const subsetTag = () => Array.from({ length: 6 }, () => String.fromCharCode(65 + randomInt(26))).join('')

export async function newPdf(info: { title?: string; author?: string; language?: string }) {
  const pdf = await PDFDocument.create()
  pdf.registerFontkit(fontkit)
  if (info.title) pdf.setTitle(info.title, { showInWindowTitleBar: true })
  if (info.author) pdf.setAuthor(info.author)
  if (info.language) pdf.setLanguage(info.language)
  pdf.setCreator(CREATOR)
  pdf.setProducer(CREATOR)
  return pdf
}

/**
 * pdf-lib names itself as producer of what it loads and saves; this is the suite's file. Written in one go, since its
 * thread has nothing else to do.
 */
export const savePdf = (pdf: PDFDocument) => {
  pdf.setProducer(CREATOR)
  return pdf.save({ objectsPerTick: Number.POSITIVE_INFINITY })
}

/** A word and what stands between it and the next, in points. */
export interface Inked {
  pieces: readonly { t: string; cut: Cut; sz?: number }[]
}

const byCut = <T>(make: (cut: Cut) => T): Record<Cut, T> => ({
  regular: make('regular'),
  italic: make('italic'),
  bold: make('bold'),
  bolditalic: make('bolditalic'),
})

const short = (value: number) => String(Math.round(value * 1000) / 1000)

/**
 * Writes text as drawing commands: one command a line, with real spaces between the words, so that a reader's
 * selection gives the sentence back. Each distinct word is encoded once.
 */
export async function textWriter(pdf: PDFDocument, face: Face) {
  const fonts = new Map<Cut, PDFFont>()
  for (const cut of CUTS) {
    const customName = `${subsetTag()}+${NAMES[cut]}`
    fonts.set(cut, await pdf.embedFont(face.files[cut], { subset: true, customName }))
  }
  const used = new Set<Cut>()
  const glyphsBy = byCut(() => new Map<string, string>())

  /** Slow, since it shapes the text once more. */
  const encode = byCut(cut => remembering((text: string) => fonts.get(cut)!.encodeText(text).asString()))

  /** The glyphs with their kerning, as the inside of a TJ array. */
  function glyphs(cut: Cut, text: string) {
    const known = glyphsBy[cut].get(text)
    if (known !== undefined) return known
    if (!used.has(cut)) {
      used.add(cut)
      // The space comes first: a no-break space shares its glyph, and the first to use one names it for copying.
      encode[cut](' ')
    }
    const { pull, letters } = face.shape(cut, text)
    const codes = letters?.map(encode[cut]) ?? encode[cut](text).match(/.{4}/g) ?? []
    const parts: (string | number)[] = []
    let open = ''
    let owed = 0
    for (let at = 0; at < codes.length; at++) {
      owed += pull[at]?.[0] ?? 0
      if (Math.abs(owed) >= 0.5) {
        if (open) parts.push(`<${open}>`)
        parts.push(Math.round(owed))
        open = ''
        owed = 0
      }
      open += codes[at]
      owed += pull[at]?.[1] ?? 0
    }
    if (open) parts.push(`<${open}>`)
    if (Math.abs(owed) >= 0.5) parts.push(Math.round(owed))
    const out = parts.join('')
    glyphsBy[cut].set(text, out)
    return out
  }

  /** One line from its left edge and baseline. `gap` is the space between words in points. */
  function line(words: readonly Inked[], x: number, y: number, sz: number, gap: number) {
    let out = `1 0 0 1 ${short(x)} ${short(y)} Tm\n`
    let dress: { cut: Cut; sz: number; space: string } | undefined
    for (const { pieces } of words) {
      out += dress?.space ?? ''
      for (const { cut, t, sz: own = sz } of pieces) {
        if (dress?.cut !== cut || dress.sz !== own) {
          out += `${dress ? ']TJ\n' : ''}/${cut} ${short(own)} Tf\n[`
          const stretch = ((face.width(cut, ' ') * own - gap) * 1000) / own
          dress = { cut, sz: own, space: glyphs(cut, ' ') + (Math.abs(stretch) >= 0.5 ? Math.round(stretch) : '') }
        }
        out += glyphs(cut, t)
      }
    }
    return dress ? `${out}]TJ\n` : ''
  }

  /** The fonts that were used, for a page's resources. */
  const resources = () => Object.fromEntries([...used].map(cut => [cut, fonts.get(cut)!.ref]))
  return { line, resources }
}

/** What a page's commands name: fonts, pictures, and how much paint covers. */
export interface PageResources {
  fonts?: Record<string, PDFRef>
  pictures?: Record<string, PDFRef>
  opacity?: Record<string, number>
}

/** Adds a page of the given size in points, drawn by `content`. `at` is its place from 0, the end when missing. */
export function addPage(pdf: PDFDocument, w: number, h: number, content: string, has: PageResources = {}, at?: number) {
  const page: PDFPage = at === undefined ? pdf.addPage([w, h]) : pdf.insertPage(at, [w, h])
  const { context } = pdf
  const states = Object.entries(has.opacity ?? {}).map(([name, ca]) => [name, { Type: 'ExtGState', ca }])
  const resources = { Font: has.fonts ?? {}, XObject: has.pictures ?? {}, ExtGState: Object.fromEntries(states) }
  page.node.set(PDFName.of('Resources'), context.obj(resources))
  page.node.set(
    PDFName.of('Contents'),
    context.register(context.stream(deflateSync(content, { level: 4 }), { Filter: 'FlateDecode' })),
  )
}

export interface Box {
  x: number
  y: number
  w: number
  h: number
}
const numbers = (...values: number[]) => values.map(short).join(' ')

/** The command that draws the picture `name` over a box, stretched to it. */
export const drawPicture = (name: string, { x, y, w, h }: Box) => `q ${numbers(w, 0, 0, h, x, y)} cm /${name} Do Q\n`

/** The same, scaled to cover the box in its own shape and cut evenly at the edges. */
export function coverBox(name: string, picture: { w: number; h: number }, box: Box) {
  const scale = Math.max(box.w / picture.w, box.h / picture.h)
  const [w, h] = [picture.w * scale, picture.h * scale]
  const whole = { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h }
  return `q ${numbers(box.x, box.y, box.w, box.h)} re W n\n${drawPicture(name, whole)}Q\n`
}

/** A white rectangle, as opaque as the named state says. */
export const whiteBox = ({ x, y, w, h }: Box, state: string) => `q /${state} gs 1 g ${numbers(x, y, w, h)} re f Q\n`
