import { scan as craftScan } from '../book-check/craft/index.ts'
import { apply, hashText, scan } from './index.ts'
import { madeUpBook } from './made-up-book.fixture.ts'

function timed<T>(name: string, work: () => T) {
  const start = performance.now()
  const result = work()
  console.log(`${name}: ${Math.round(performance.now() - start)} ms`)
  return result
}

const million = madeUpBook(300, 3340)
const first = timed('rule scan, a million words', () => scan(million))
const craft = timed('craft scan, a million words', () => craftScan(million, { goal: 1_200_000, young: 9 }))
const ids = (findings: { id: string }[]) => hashText(findings.map(finding => finding.id).join())
const same =
  ids(first.findings) === ids(scan(million).findings) &&
  ids(craft) === ids(craftScan(million, { goal: 1_200_000, young: 9 }))
console.log(`words: ${first.stats.words} words`)
console.log(`findings: ${first.findings.length + craft.length} findings`)
console.log(`same ids in a second run: ${same ? 1 : 0} of 1`)

const changes = [...first.findings, ...craft].filter(finding => finding.fix || finding.cut)
timed(`putting in ${changes.length} changes`, () => apply(million, changes))

const MEGABYTE = 1_000_000
for (const unit of [' ', '"', 'A', '. ', '*', '-'])
  timed(`a megabyte of ${JSON.stringify(unit)}`, () => {
    const text = `He ${unit.repeat(MEGABYTE / unit.length)} end`
    scan([{ title: 'One', text }])
    craftScan([{ title: 'One', text }])
  })
