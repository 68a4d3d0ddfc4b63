// What each rule offers to change in whole novels that nobody damaged, and how many planted faults are mended.
// `npm run bench -- harm` counts; `npm run bench -- harm coda` also lists every change that this kind offers; paths of
// books or folders after it are read too.

import { files, readNovel } from '../../../test/novels.ts'
import type { ChapterText, Finding } from '../../common/records/finding.ts'
import { scan } from '../book-rules/index.ts'
import { scan as craftScan } from './craft/index.ts'
import { austen, type Novel } from './free-novels.fixture.ts'
import { FAULTS, mends, plant, plantScenes, SCENE, takesOut } from './planted.fixture.ts'

const ruleOf = ({ kind, group }: Finding) => `${group} · ${kind}`
const findingsOf = (chapters: ChapterText[]) => [...scan(chapters).findings, ...craftScan(chapters)]
const offers = ({ fix, cut }: Finding) => !!(fix || cut)
const short = (text: string) => JSON.stringify(text.length > 160 ? `${text.slice(0, 160)}…` : text)

/** Of a sentence with one word changed, only the words around the change. */
function shown({ quote, fix, cut, ctx }: Finding) {
  if (cut) return `cut ${short(quote)} after ${short(ctx?.before ?? '')}`
  let from = 0
  while (quote[from] === fix[from]) from++
  let rest = 0
  while (rest < Math.min(quote.length, fix.length) - from && quote.at(-1 - rest) === fix.at(-1 - rest)) rest++
  const around = (text: string) => text.slice(Math.max(0, from - 40), text.length - rest + 25)
  return `${short(around(quote))} → ${short(around(fix))}${quote.length < 40 ? ` in ${short((ctx?.before ?? '') + quote + (ctx?.after ?? ''))}` : ''}`
}

const kinds = process.argv.slice(2)
const books: Novel[] = await austen()
for (const file of files) books.push(await readNovel(file))

const table: Record<string, Record<string, number>> = {}
let words = 0
for (const { name, chapters } of books) {
  words += scan(chapters).stats.words
  for (const finding of findingsOf(chapters)) {
    const row = (table[ruleOf(finding)] ??= { changes: 0, notes: 0 })
    row[offers(finding) ? 'changes' : 'notes']++
    if (kinds.includes(finding.kind) && offers(finding))
      console.log(`${name}, ${finding.chapter + 1}: ${shown(finding)}`)
  }
}
console.log(`\nOffered in ${books.length} sound novels, ${words.toLocaleString('en-US')} words`)
console.table(table)

const faults: Record<string, Record<string, number>> = {}
for (const fault of Object.keys(FAULTS)) {
  const row = (faults[fault] = { planted: 0, mended: 0 })
  for (const book of books) {
    const { chapters, planted } = plant(book.chapters, fault)
    const findings = findingsOf(chapters)
    row.planted += planted.length
    row.mended += planted.filter(one => mends(one, findings, chapters[one.chapter].text)).length
  }
}
const scenes = (faults[SCENE] = { planted: 0, mended: 0 })
for (const book of books) {
  const { chapters, planted } = plantScenes(book.chapters)
  const findings = findingsOf(chapters)
  scenes.planted += planted.length
  scenes.mended += planted.filter(one => takesOut(one, findings, chapters[one.chapter].text)).length
}
console.log('Faults planted in them')
console.table(faults)
