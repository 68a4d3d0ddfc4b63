// The desk's list with 500 titles, each filled in as a published one is.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { sleep } from '../../../common/time.ts'
import { publishForTest } from '../publish.fixture.ts'
import { clean } from './clean.ts'
import { READ_AHEAD_MS, records } from './records.ts'

const TITLES = 500
const SENTENCE = 'A ferryman carries forty sacks of salt across the estuary, and arrives with forty-one. '
const STORES = ['kdp-ebook', 'kdp-print', 'kobo', 'apple', 'google', 'd2d']
const times = <T>(count: number, make: (n: number) => T) => Array.from({ length: count }, (_, n) => make(n))

const filledIn = (n: number) => ({
  updated: n,
  title: `The Salt Road ${n}`,
  author: 'Mara Ellison',
  blurb: SENTENCE.repeat(12),
  premise: SENTENCE.repeat(3),
  bio: SENTENCE.repeat(5),
  keywords: times(7, k => `search phrase ${k}`),
  categories: times(3, k => `FICTION / Heading ${k}`),
  parts: { book: `write:${n}`, cover: `cover:c${n}` },
  stores: Object.fromEntries(
    STORES.map(id => [id, { on: true, status: 'live', url: `https://${id}.example/${n}`, done: { files: true } }]),
  ),
  links: STORES.map(id => ({ store: id, label: id, url: `https://${id}.example/${n}` })),
  kit: { items: times(8, k => ({ kind: `piece-${k}`, text: SENTENCE.repeat(5) })) },
  art: times(6, k => ({ id: `apicture${k}`, file: `apicture${k}.png`, kind: 'chapter', prompt: SENTENCE })),
})

const pub = publishForTest()
// Before the titles are there, so that the first list is the first to read them.
await pub.ok('sales.add', { title: 'The Salt Road 7', date: '2026-10', units: 3, royalty: 9, currency: 'USD' })
const ids = times(TITLES, n => `rbench${n}x`)
for (const [n, id] of ids.entries()) {
  mkdirSync(pub.ctx.records.dirOf(id), { recursive: true })
  writeFileSync(join(pub.ctx.records.dirOf(id), 'record.json'), JSON.stringify(clean(filledIn(n), id)))
}

async function timed(work: () => Promise<unknown>) {
  const started = performance.now()
  await work()
  return Math.round(performance.now() - started)
}

const lists: number[] = []
for (let run = 0; run < 9; run++) lists.push(await timed(() => pub.ok('pub.list')))
console.log(`pub.list with ${TITLES} titles, before any was read ahead: ${lists[0]} ms (limit 100)`)
console.log(`pub.list with ${TITLES} titles, median: ${lists.sort((a, b) => a - b)[4]} ms (limit 100)`)

// As at a new start, with the time that a person takes to get to the desk.
records(pub.ctx)
await sleep(READ_AHEAD_MS + 1000)
console.log(
  `pub.list with ${TITLES} titles, the first of a run: ${await timed(() => pub.ok('pub.list'))} ms (limit 100)`,
)
console.log(`pub.save among them: ${await timed(() => pub.ok('pub.save', ids[0], { title: 'Another' }))} ms`)
console.log(`pub.forItem of a new thing: ${await timed(() => pub.ok('pub.forItem', 'manga:1'))} ms`)
pub.end()
