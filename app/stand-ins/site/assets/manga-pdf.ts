// A comic's pages as a PDF of 6 × 9 inches: each a picture that fills its page, in the order they are read.

const [WIDE, TALL] = [432, 648]

export interface PdfPage {
  jpeg: Uint8Array
  width: number
  height: number
}

export function pdfOf(pages: PdfPage[], { rightToLeft }: { rightToLeft: boolean }) {
  const parts: (string | Uint8Array)[] = []
  const places: number[] = []
  let length = 0
  function add(part: string | Uint8Array) {
    parts.push(part)
    length += part.length
  }
  function object(...content: (string | Uint8Array)[]) {
    places.push(length)
    add(`${places.length} 0 obj\n`)
    content.forEach(add)
    add('\nendobj\n')
  }
  const stream = (entries: string, content: string | Uint8Array) =>
    object(`<< ${entries} /Length ${content.length} >>\nstream\n`, content, '\nendstream')

  add('%PDF-1.4\n')
  const direction = rightToLeft ? ' /ViewerPreferences << /Direction /R2L >>' : ''
  object(`<< /Type /Catalog /Pages 2 0 R${direction} >>`)
  const kids = pages.map((_, n) => `${3 + 3 * n} 0 R`).join(' ')
  object(`<< /Type /Pages /Count ${pages.length} /Kids [${kids}] /MediaBox [0 0 ${WIDE} ${TALL}] >>`)
  for (const [n, { jpeg, width, height }] of pages.entries()) {
    const [picture, drawing] = [4 + 3 * n, 5 + 3 * n]
    object(`<< /Type /Page /Parent 2 0 R /Contents ${drawing} 0 R /Resources << /XObject << /P ${picture} 0 R >> >> >>`)
    stream(
      `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode`,
      jpeg,
    )
    const scale = Math.min(WIDE / width, TALL / height)
    const [w, h] = [width * scale, height * scale]
    stream('', `q ${w} 0 0 ${h} ${(WIDE - w) / 2} ${(TALL - h) / 2} cm /P Do Q`)
  }
  const start = length
  const rows = places.map(place => `${String(place).padStart(10, '0')} 00000 n \n`).join('')
  add(`xref\n0 ${places.length + 1}\n0000000000 65535 f \n${rows}`)
  add(`trailer\n<< /Size ${places.length + 1} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`)
  return new Blob(parts.map(part => (typeof part === 'string' ? part : new Uint8Array(part))))
}
