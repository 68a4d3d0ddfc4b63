// A book written in Write is read in pages of so many chapter numbers. Some of them may be missing: of a chapter that was
// deleted its number may stay free.

/** No book has one: only a site that never comes to an end is stopped here. */
const LAST_NUMBER = 100_000

interface Page {
  chapters: readonly { n: number; title: string; text: string }[]
}

export async function* bookPages<Read extends Page>(
  size: number,
  read: (from: number, to: number) => Promise<Read>,
): AsyncGenerator<Read> {
  /** A site that keeps to no range says the same ones again. */
  const known = new Set<string>()
  let from = 1
  while (from <= LAST_NUMBER) {
    // A book whose first volume was taken out begins at a later number.
    const isSought = from > 1 && !known.size
    const to = isSought ? LAST_NUMBER : from + size - 1
    const page = await read(from, to)
    const keys = page.chapters.map(({ n, title, text }) => `${n}\n${title}\n${text}`)
    const chapters = page.chapters.filter((_, at) => !known.has(keys[at]))
    yield { ...page, chapters }
    for (const key of keys) known.add(key)
    // Chapters may have been deleted just where the page ends. A book that fills less than half of it is not asked for again.
    const mayGoOn = (from === 1 && !known.size) || chapters.some(({ n }) => n > to - size / 2)
    if (chapters.length < size && !mayGoOn) return
    // An answer may hold no more than a page.
    from = isSought ? Math.max(...chapters.map(({ n }) => n)) + 1 : to + 1
  }
}
