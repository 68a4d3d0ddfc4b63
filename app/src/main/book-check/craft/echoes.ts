import { type Draft, hitsIn, STOP } from './draft.ts'

/** Words of a run, those of them that carry meaning, and the chapters it stands in before it is told of. */
const LENGTH = 5
const CONTENT = 3
const CHAPTERS = 3
const MOST = 80

interface Words {
  /** Each word by its number in the book's vocabulary. */
  ids: number[]
  places: number[]
}

interface Run {
  /** Where it first stands in each of its chapters. */
  places: { chapter: number; at: number }[]
}

function numberWords(draft: Draft) {
  const vocabulary = new Map<string, number>()
  const chapters = draft.chapters.map(({ lower }): Words => {
    const words: Words = { ids: [], places: [] }
    for (const { 0: word, index } of lower.matchAll(/[\p{L}\p{M}\p{Nd}'’-]+/gu)) {
      let id = vocabulary.get(word)
      if (id === undefined) vocabulary.set(word, (id = vocabulary.size))
      words.ids.push(id)
      words.places.push(index)
    }
    return words
  })
  return { chapters, vocabulary: [...vocabulary.keys()] }
}

/** Calls back for every run of five words that carries meaning, with a number that the same run always has. */
function eachRun({ ids }: Words, isStop: boolean[], found: (start: number, sum: number) => void) {
  for (let start = 0; start + LENGTH <= ids.length; start++) {
    let content = 0
    let sum = 0
    for (let n = start; n < start + LENGTH; n++) {
      if (!isStop[ids[n]]) content++
      sum = Math.imul(sum ^ ids[n], 0x9e3779b1)
      sum ^= sum >>> 15
    }
    if (content >= CONTENT) found(start, sum)
  }
}

const SHELVES = 1 << 22

function repeatedRuns(draft: Draft) {
  const { chapters, vocabulary } = numberWords(draft)
  const isStop = vocabulary.map(word => STOP.has(word))
  // Nearly every run of a book stands in it once. They are passed over by counting the chapters of each shelf, which
  // holds every run with the same sum, so that only the few that may repeat are spelled out.
  const lastChapter = new Int32Array(SHELVES).fill(-1)
  const count = new Uint8Array(SHELVES)
  chapters.forEach((words, chapter) => {
    eachRun(words, isStop, (_, sum) => {
      const shelf = sum & (SHELVES - 1)
      if (lastChapter[shelf] === chapter) return
      lastChapter[shelf] = chapter
      if (count[shelf] < CHAPTERS) count[shelf]++
    })
  })
  const runs = new Map<string, Run>()
  chapters.forEach((words, chapter) => {
    eachRun(words, isStop, (start, sum) => {
      if (count[sum & (SHELVES - 1)] < CHAPTERS) return
      const text = words.ids
        .slice(start, start + LENGTH)
        .map(id => vocabulary[id])
        .join(' ')
      const place = { chapter, at: words.places[start] }
      const run = runs.get(text)
      if (!run) runs.set(text, { places: [place] })
      else if (run.places[run.places.length - 1].chapter !== chapter) run.places.push(place)
    })
  })
  return [...runs]
    .filter(([, { places }]) => places.length >= CHAPTERS)
    .sort(([, a], [, b]) => b.places.length - a.places.length)
}

/** Phrases of five words that come back from chapter to chapter. */
export function echoes(draft: Draft) {
  const names = new Set(hitsIn(draft, /(?<=[a-z,;] )\p{Lu}\p{Ll}{2,}/gu).map(({ words }) => words.toLowerCase()))
  const marks = new Set<string>()
  let told = 0
  for (const [run, { places }] of repeatedRuns(draft)) {
    if (told >= MOST) return
    const content = run.split(' ').filter(word => !STOP.has(word) && !names.has(word))
    // Runs that overlap in one repeated passage share their first two words of meaning.
    const mark = content.slice(0, 2).join(' ')
    if (content.length < 2 || marks.has(mark)) continue
    marks.add(mark)
    for (const { chapter, at } of places.slice(1)) {
      const why = `“${run}” appears in ${places.length} chapters`
      const hint = `say it in new words, not “${run}”`
      if (draft.onSentence('echo', chapter, at, why, { soft: true, hint })) told++
    }
  }
}
