import type { ChapterText } from '../../common/finding.ts'
import type { Report } from './report.ts'
import { chapterName, grouped } from './text.ts'

export function median(counts: readonly number[]) {
  const sorted = [...counts].sort((a, b) => a - b)
  const middle = sorted.length >> 1
  if (!sorted.length) return 0
  return sorted.length % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) / 2
}

const CONTINUED = /(?:[([]\s*(?:continued|cont['’]d|contd|cont\.?)\s*[)\]]|[,:–—-]\s*(?:continued|cont['’]d|contd)\.?)$/

/** Chapters whose length or title stands out. */
export function tellChapters(chapters: readonly ChapterText[], perChapter: readonly number[], report: Report) {
  const add = (chapter: number, why: string) =>
    report.add('chapter', chapter, -1, chapterName(chapters[chapter], chapter), why)

  const written = perChapter.filter(words => words > 0)
  const middle = median(written)
  const about = grouped(Math.round(middle))
  const comparable = written.length >= 5 && middle >= 400
  perChapter.forEach((words, chapter) => {
    const lengths = `than the others: ${grouped(words)} words, where most have about ${about}`
    if (!words) add(chapter, 'This chapter is empty')
    else if (comparable && words < 0.3 * middle) add(chapter, `Much shorter ${lengths}`)
    else if (comparable && words > 2.6 * middle) add(chapter, `Much longer ${lengths}`)
  })

  const titles = new Map<string, number>()
  let last = 0
  chapters.forEach((chapter, index) => {
    const title = chapter.title.trim().toLowerCase()
    if (CONTINUED.test(title)) add(index, 'The title says “continued”: is this the rest of the chapter before it?')
    if (title && !/^chapter\s*\d*$/.test(title)) {
      const earlier = titles.get(title)
      if (earlier === undefined) titles.set(title, index)
      else add(index, `The same title as chapter ${earlier + 1}`)
    }
    const numbered = /^(?:chapter|ch\.?)\s+(\d{1,4})(?!\d)/.exec(title)
    if (!numbered) return
    const no = Number(numbered[1])
    if (last && no === last) add(index, `Two chapters are numbered ${no}`)
    else if (last && no !== last + 1) add(index, `The numbering jumps from ${last} to ${no}`)
    last = no
  })
}
