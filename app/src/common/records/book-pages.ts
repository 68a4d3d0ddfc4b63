// A book written in Write is read in pages of so many chapter numbers. Some of them may be missing: of a chapter that was
// deleted its number may stay free.

/** So many in a row may have been deleted where a page ends. Only a book that ends just there is asked for once more. */
const FREE_AT_END = 10
const LAST_NUMBER = 2000

interface Page {
  chapters: readonly { n: number }[]
}

export async function* bookPages<Read extends Page>(
  size: number,
  read: (from: number, to: number) => Promise<Read>,
): AsyncGenerator<Read> {
  for (let from = 1; from <= LAST_NUMBER; from += size) {
    const to = from + size - 1
    const page = await read(from, to)
    yield page
    const goesToEnd = page.chapters.some(({ n }) => n > to - FREE_AT_END)
    if (page.chapters.length < size && !goesToEnd) return
  }
}
