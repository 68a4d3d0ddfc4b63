// A book written in Write is read in pages of so many chapter numbers. Some of them may be missing: of a chapter that was
// deleted its number may stay free.

const LAST_NUMBER = 2000

interface Page {
  chapters: readonly { n: number; title: string; text: string }[]
}

export async function* bookPages<Read extends Page>(
  size: number,
  read: (from: number, to: number) => Promise<Read>,
): AsyncGenerator<Read> {
  /** A site that keeps to no range says the same ones again. */
  const known = new Set<string>()
  for (let from = 1; from <= LAST_NUMBER; from += size) {
    const to = from + size - 1
    const page = await read(from, to)
    const keys = page.chapters.map(({ n, title, text }) => `${n}\n${title}\n${text}`)
    const chapters = page.chapters.filter((_, at) => !known.has(keys[at]))
    yield { ...page, chapters }
    for (const key of keys) known.add(key)
    // Chapters may have been deleted just where the page ends. A book that fills less than half of it is not asked for again.
    const mayGoOn = chapters.some(({ n }) => n > to - size / 2)
    if (chapters.length < size && !mayGoOn) return
  }
}
