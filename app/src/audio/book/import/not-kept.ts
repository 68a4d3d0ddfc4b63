// What a manuscript's file holds beside its words and can't bring along: the person is told, and adds it at the desk.

/** The addresses of its pictures, an ornament that stands often only once; and how many links lead out of it. */
export interface NotKept {
  pictures: Set<string>
  links: number
}

export const nothingLost = (): NotKept => ({ pictures: new Set(), links: 0 })

/** Of a web page or a page of an e-book. A link whose words are its address loses nothing. */
export function notKeptIn(body: Element, found = nothingLost()) {
  for (const picture of body.querySelectorAll('img, image'))
    found.pictures.add(
      ['src', 'href', 'xlink:href'].map(name => picture.getAttribute(name)).find(Boolean) ?? `${found.pictures.size}`,
    )
  for (const link of body.querySelectorAll('a[href]')) {
    const words = link.textContent?.trim() ?? ''
    if (words && /^https?:/i.test(link.getAttribute('href') ?? '') && !isAddress(words)) found.links++
  }
  return found
}

const isAddress = (words: string) => /^(?:https?:|www\.)\S+$|^\S+\.[a-z]{2,}(?:\/\S*)?$/i.test(words)

const LINK = /<w:hyperlink\b[^<>]*r:id="[^<>]*>(.{0,4000}?)<\/w:hyperlink>/gs

/** Of a Word file's document. */
export function notKeptInWord(document: string): NotKept {
  const pictures = [...document.matchAll(/<(?:a:blip|v:imagedata)\b[^<>]*r:(?:embed|link|id)="([^"]*)"/g)]
  const links = [...document.matchAll(LINK)].map(([, link]) => link.replace(/<[^<>]*>/g, '').trim())
  return {
    pictures: new Set(pictures.map(([, id]) => id)),
    links: links.filter(words => words && !isAddress(words)).length,
  }
}

/** Of a Markdown text. */
export function notKeptInMarkdown(text: string): NotKept {
  const pictures = [...text.matchAll(/!\[[^[\]\n]*\]\(([^()\s]+)/g)]
  const links = [...text.matchAll(/(?<!!)\[([^[\]\n]+)\]\(https?:/g)]
  return {
    pictures: new Set(pictures.map(([, address]) => address)),
    links: links.filter(([, words]) => !isAddress(words)).length,
  }
}

export function notKeptWarnings({ pictures: { size }, links }: NotKept) {
  return [
    ...(size === 1 ? ['The picture in it is not taken over: add it in Pictures.'] : []),
    ...(size > 1
      ? [`The ${size.toLocaleString('en-GB')} pictures in it are not taken over: add them in Pictures.`]
      : []),
    ...(links ? ['Its links keep their words, but not the addresses behind them.'] : []),
  ]
}
