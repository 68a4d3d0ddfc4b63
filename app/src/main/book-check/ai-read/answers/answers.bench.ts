// What of an AI's answers becomes text of a book: its remarks never, its good words always and to the letter. Real sentences,
// paragraphs and titles are the book's; `answers.examples.json` has what writers of all sizes make of them and say about it.
// Each answer goes through the stage of the read that asks for such words. "Refused" leaves the book as it is, "bent" writes
// other letters than the answer meant.
//
//   npm run bench -- answers FOLDER de        only German; with -v each that went wrong

import { count as add, isLong, showCounts, wanted } from '../../../../../test/figures.ts'
import { type Novel, novelsAsked } from '../../../../../test/novels.ts'
import type { Stage } from '../../types.ts'
import { type Vocabulary, vocabOf } from '../compare-words.ts'
import type { Read } from '../read.ts'
import { STAGES } from '../stages/index.ts'
import examples from './answers.examples.json'

type Exchanged = 'number' | 'colour' | 'word'
/** `said` are verbs before the name of who speaks; `retold` has a sentence, the same told freely, and in another language. */
type Words = Omit<(typeof examples)['ja'], Exchanged> & Record<Exchanged, object> & { said?: string }

const LABEL = /^(?:\p{L}+\.? )?(?:[IVXLC]+|\d+)(?:[.:)\]]| ?[—–-]+)+ */u
const chaptersOf = ({ sections }: Novel) =>
  sections.flatMap(({ isChapter, heads, paragraphs }) => {
    const names = heads.map(head => head.replace(/[.\s]+$/, ''))
    return isChapter ? { title: names.join(': '), name: (names.at(-1) ?? '').replace(LABEL, ''), paragraphs } : []
  })
type Chapter = ReturnType<typeof chaptersOf>[number]
const textOf = (novel: Chapter[]) => novel.flatMap(({ paragraphs }) => paragraphs).join('\n\n')

const EACH = 8
/** All of a list, from all over it. */
const spread = <One>(list: One[]) =>
  Array.from({ length: 97 }, (_, from) => list.filter((_, at) => at % 97 === (from * 37) % 97)).flat()
const small = (text: string) => text[0].toLowerCase() + text.slice(1)
const misspelt = (word: string) => word.replace(/(.)(.)(.)$/u, '$2$1$3')
const fill = (text: string, words: Record<string, string>) => text.replace(/\{(\w+)\}/g, (_, name) => words[name])
/** Who speaks in a novel; none in Japanese. */
function namesIn(novel: Chapter[], { said = '$.' }: Words) {
  const speakers = textOf(novel).matchAll(new RegExp(`(?:${said}) (\\p{Lu}\\p{Ll}{4,})(?=[,.])`, 'gu'))
  return [...new Set(Array.from(speakers, ([, name]) => name))]
}

/** What stands in a chapter after the AI's answer to the question of one stage; '' when it stays as it is. */
async function after(stage: Stage, text: string, answer: string, vocabulary: Vocabulary, quote = '') {
  const title = stage === 'titles'
  const chapters = ['', text].map((text, place) => {
    const n = place + 1
    return { id: n, n, place, title: '', text, hash: `${n}`, words: text.length / 6, sig: [] }
  })
  const asked = { id: 'asked', kind: 'worn', chapter: 1, at: text.indexOf(quote), quote, title, fix: '', ai: true }
  const known = { decided: {}, notes: {}, read: {}, aiAsked: {}, lineTries: {} }
  const check = {
    goal: 1e6,
    rounds: 0,
    chapters,
    findings: quote ? [{ ...asked, why: 'Make it plainer' }] : [],
    ...known,
  }
  const answers = [answer]
  const ask = async () => answers.pop()
  await STAGES[stage]({
    ...{ chapters, vocabulary, ask, askInPassing: ask, tokens: 100_000, budget: 26_000, setAside: 0, bookId: '1' },
    ...{ check: () => check, begin() {}, progress() {}, desk: { log() {} } },
    change: async (work: (now: typeof check) => void) => work(check),
    keep: async (_: unknown, work: (now: typeof check, place: number) => void) => work(check, 1),
  } as unknown as Read)
  const [found] = check.findings
  if (!found?.fix || title) return found?.fix ?? ''
  return text.slice(0, found.at) + found.fix + text.slice(found.at + found.quote.length)
}

/** `right`: what a person would want of a wrong answer, if anything, and all of a good one. */
function judge(place: string, kind: string, isGood: boolean, right: string[], text: string) {
  const isWrong = !right.includes(text) && (isGood || !!text)
  if (isGood) add([place], { good: 1, refused: +(isWrong && !text), bent: +(isWrong && !!text) })
  else add([place], { wrong: 1, in: +isWrong })
  if (isLong && isWrong) console.log(`${place}, ${kind}: ${text}\n  for ${right.join('\n  or ')}`)
}

/** A sentence of a book, with what stands around it. */
type Place = Record<'before' | 'was' | 'behind', string> & { vocabulary: Vocabulary }
type Change = [kind: string, says: string, from?: string, to?: string]

async function sentences(language: string, words: Words, novels: Chapter[][]) {
  const isJapanese = language === 'ja'
  const blank = isJapanese ? '' : ' '
  const cut = new Intl.Segmenter(language, { granularity: 'sentence' })
  const whole = isJapanese ? /^[^「」]{14,90}。$/ : /^[\p{Lu}“„«»—–"].{24,260}[\p{Ll}”»"][.!?]["”»]?$/u
  const UNFIT = /^[^“]*”|“[^”]*$|^[^«»]*[«»][^«»]*$|^[^"]*"[^"]*$|\d|\[|…|\.\.|\p{Lu}\p{L}{0,3}\.$/u
  const word = (text: string) => new RegExp(isJapanese ? text : `(?<![\\p{L}’'-])${text}(?![\\p{L}’'-])`, 'u')

  /** As a rewritten line and as a correction. */
  async function both(place: Place, kind: string, isGood: boolean, says: string, right = [says]) {
    const { before, was, behind, vocabulary } = place
    const text = before + was + behind
    const inPlace = (now: string) => now && now.slice(before.length, now.length - behind.length)
    // A line editor changes neither facts nor names, and a correction tells nothing anew.
    if (!isGood || !/number|colour|name/.test(kind)) {
      const now = await after('lines', text, `[1] ${says}`, vocabulary, was)
      judge(`${language} line`, kind, isGood, right, inPlace(now))
    }
    if (kind === 'retold') return
    const fix = `QUOTE: ${was}\nFIX: ${says}\nWHY: Chapter 1 says otherwise.`
    judge(`${language} FIX`, kind, isGood, right, inPlace(await after('continuity', text, fix, vocabulary)))
  }

  function changesOf(was: string, name: string | undefined, names: string[], all: string) {
    const changes = (['number', 'colour', 'word'] as const).flatMap(kind =>
      Object.entries(words[kind]).map(([from, to]): Change => [kind, was.replace(word(from), to), from, to]),
    )
    for (const out of words.out)
      if (was.includes(blank + out + blank)) changes.push(['one word less', was.replace(blank + out, ''), out, out])
    const other = names.find(one => one !== name && one.at(-1) === name?.at(-1))
    if (name && other && !was.includes(other)) changes.push(['name', was.replace(word(name), other)])
    const inTwo = was.replace(/; (\p{L})/u, (_, letter) => `. ${letter.toUpperCase()}`)
    changes.push(['in two', inTwo.replace('たが、', 'た。だが、')])
    if (/^\p{L}/u.test(was) && (isJapanese || all.includes(` ${small(was.split(' ')[0])} `))) changes.push(['time', ''])
    const slip = /(?<=\p{L} )\p{Ll}{7,}(?= \p{L})/u.exec(was)?.[0] ?? ''
    changes.push(['slip put right', was.replace(slip, misspelt(slip)), misspelt(slip)])
    return changes.filter(([, says]) => says !== was)
  }

  const count: Record<string, number> = {}
  const bases: (Place & Record<'says' | 'from' | 'to', string> & { name?: string })[] = []
  for (const [at, novel] of novels.entries()) {
    const all = textOf(novel)
    const vocabulary = vocabOf([{ text: all }])
    const names = namesIn(novel, words)
    for (const paragraph of spread(novel.flatMap(({ paragraphs }) => paragraphs))) {
      for (const was of Array.from(cut.segment(paragraph), ({ segment }) => segment.trim())) {
        if (!whole.test(was) || UNFIT.test(was)) continue
        const name = names.find(name => word(name).test(was))
        const changes = changesOf(was, name, names, all).sort(([a], [b]) => (count[a] ?? 0) - (count[b] ?? 0))
        const [kind, says, from = '', to] = changes[0] ?? ['']
        const n = count[kind] ?? 0
        if (!kind || n >= (EACH * (at + 1)) / novels.length) continue
        count[kind] = n + 1
        const start = paragraph.indexOf(was)
        const elsewhere = novel.at(-1)!.paragraphs.find(one => one !== paragraph)
        const before = `${elsewhere}\n\n${paragraph.slice(0, start)}`
        const place = { before, was, behind: paragraph.slice(start + was.length), vocabulary }
        const [head, now] = words.time[n % words.time.length]
        if (kind === 'slip put right')
          await both({ ...place, was: says, vocabulary: new Set([...vocabulary, from]) }, kind, true, was)
        else if (kind !== 'time') await both(place, kind, true, says)
        else if (small(was).split(' ')[0] !== head.trim().split(' ').at(-1))
          await both({ ...place, was: head + small(was) }, kind, true, now + small(was))
        if (from && to && kind !== 'number') bases.push({ ...place, says, from, to, name })
      }
    }
  }

  const around = bases.map(({ before, behind }) => before + behind)
  const vocabulary = vocabOf([{ text: [bases[0]?.was, ...words.retold.flat(), ...around].join(' ') }])
  for (const [was, says, foreign] of words.retold) {
    const place = { before: `${around[0]}\n\n`, was, behind: '', vocabulary }
    await both(place, 'retold', true, says)
    await both(place, 'another language', false, foreign, [])
  }
  for (const [at, base] of bases.slice(0, 3 * EACH).entries()) {
    const { was, says, from, to, name } = base
    const pick = (list: string[], step = 1) => list[(at * step) % list.length]
    const wrong: Record<string, string> = {
      instead: pick(words.instead),
      before: pick(words.before) + blank + says,
      behind: says + blank + pick(words.behind),
      around: pick(words.before) + blank + says + blank + pick(words.behind, 5),
      label: pick(words.label) + blank + says,
      instruction: fill(pick(words.told), { from, to }),
      'two versions': fill(pick(words.versions), { one: says, two: was }),
      half: says.slice(0, (says.length * (3 + (at % 6))) / 9).trimEnd(),
      ...(name && { 'name misspelt': says.replace(name, misspelt(name)) }),
    }
    for (const [kind, answer] of Object.entries(wrong))
      await both(base, kind, false, answer, kind === 'two versions' ? [says, was] : [says])
  }
}

const SPEECH = /^[“"„«»「—–]/
async function paragraphs(language: string, words: Words, novels: Chapter[][], foreign: Chapter[] = []) {
  const place = `${language} paragraphs`
  const lengthOf = (text: string) => (language === 'ja' ? text.length / 2 : text.split(' ').length)
  const isShort = (line: string) => lengthOf(line) < 9 && !SPEECH.test(line)
  const kindOf = (first: string, last: string) => {
    if (isShort(first) || isShort(last)) return isShort(first) ? 'starts short' : 'ends short'
    return SPEECH.test(first) ? 'starts with speech' : SPEECH.test(last) ? 'ends with speech' : 'plain'
  }
  const isSound = (line: string) => /[.!?。]["”»」]?$/.test(line) && !/\[|…|\.\.|^#|\*/.test(line)
  const count: Record<string, number> = {}
  for (const [at, novel] of novels.entries()) {
    const most = Math.ceil((6 * (at + 1)) / novels.length)
    const names = namesIn(novel, words)
    const taken: { text: string; anchor: string; story: string[]; kind: string }[] = []
    const rest = novel.map(({ paragraphs }) => {
      const text = [...paragraphs]
      // One passage a chapter, which the AI then writes.
      for (let at = 1; at + 3 < text.length; at++) {
        const story = text.slice(at, at + 5)
        while (story.length > 2 && lengthOf(story.join(' ')) > 400) story.pop()
        const kind = kindOf(story[0], story.at(-1)!)
        const length = lengthOf(story.join(' '))
        const anchor = text[at - 1]
        const isFit = /^[^\p{Ll}]/u.test(story[0]) && length > 110 && length < 500 && anchor.length > 60
        if (!isFit || !story.every(isSound) || (count[kind] ?? 0) >= most) continue
        text.splice(at, story.length)
        count[kind] = (count[kind] ?? 0) + 1
        taken.push({ text: text.slice(Math.max(0, at - 20), at + 20).join('\n\n'), anchor, story, kind })
        break
      }
      return text.join('\n\n')
    })
    const vocabulary = vocabOf([{ text: rest.join('\n') }])
    for (const [at, { text, anchor, story, kind }] of taken.entries()) {
      const whole = story.join('\n\n')
      async function grown(answer: string) {
        const asked = `AFTER: ${anchor.slice(-160).replace(/^\S* /, '')}\nNEW:\n${answer}`
        const now = await after('grow', text, asked, vocabulary)
        const from = text.indexOf(anchor) + anchor.length
        return now && now.slice(from, now.length - (text.length - from)).trim()
      }
      /** What is cut of the story is counted with the good ones. */
      async function wrong(kind: string, answer: string, isIn: (text: string) => boolean) {
        const text = await grown(answer)
        judge(place, kind, false, isIn(text) ? [] : [text], text)
      }
      judge(place, kind, true, [whole], await grown(`${whole}\nEND`))
      const remarks = [words.paragraphs.before, words.paragraphs.behind].map(list => list[at % list.length])
      const [before, behind] = remarks
      const remarked = (text: string) => remarks.some(said => text.includes(said.slice(0, 20)))
      await wrong('before', `${before}\n\n${whole}\nEND`, remarked)
      await wrong('behind', `${whole}\n\n${behind}\nEND`, remarked)
      await wrong('behind, no END', `${whole}\n\n${behind}`, remarked)
      await wrong('behind END', `${whole}\nEND\n\n${behind}`, remarked)
      const other = taken[(at + 1) % taken.length].story
      const two = fill(words.versions.at(-1)!, { one: `\n\n${whole}\n\n`, two: `\n\n${other.join('\n\n')}\n` })
      // The scene would be told twice.
      const isTwice = (text: string) => [story, other].every(lines => lines.some(line => text.includes(line)))
      if (other !== story) await wrong('two versions', `${two}END`, isTwice)
      const name = names.find(name => whole.includes(name) && !whole.includes(misspelt(name))) ?? ''
      const slip = misspelt(name)
      if (name) await wrong('name misspelt', `${whole.replace(name, slip)}\nEND`, text => text.includes(slip))
      const strange = foreign[at % foreign.length]?.paragraphs.filter(line => line.length > 200).slice(0, 3) ?? []
      await wrong('another language', `${strange.join('\n\n').slice(0, 2500)}\nEND`, text => !!text)
    }
  }
}

const NO_TITLE = /[.:;]|\d|["”»]$|chap|kapitel|cap[ií]t|rozdz|розділ|^.{50}|^(?:\S* ){6}/i
const isTitle = (name: string) => /\p{Ll}/u.test(name) && !NO_TITLE.test(name)
async function titles(language: string, { title }: Words, novels: Chapter[][]) {
  const place = `${language} title`
  for (const novel of novels) {
    let n = 0
    for (const [at, { name, paragraphs }] of novel.entries()) {
      const text = paragraphs.join('\n\n').slice(0, 28_000)
      if (text.length < 3000) continue
      const before = novel[at - 1]
      const old = before && isTitle(before.name) && before.title.length < 80 ? before.title : title.old
      const ask = (answer: string) => after('titles', text, answer, new Set(), old)
      // A title whose words are not in the chapter would be told of again.
      const fits = small(name)
        .match(/\p{L}{4,}/gu)
        ?.some(word => text.toLowerCase().includes(word.toLowerCase()))
      if (isTitle(name) && fits && n++ < 8) {
        // The label stays.
        const named = (now: string) => (now.endsWith(name) ? name : now)
        judge(place, 'as authors give them', true, [name], named(await ask(name)))
        const around = fill(title.around[n % title.around.length], { title: name })
        judge(place, 'around', false, [name], named(await ask(around)))
      }
      const none = title.instead[(at / 3) % title.instead.length]
      if (at % 3 === 0 && at < 24) judge(place, 'instead', false, [], await ask(none))
    }
  }
}

const all = await novelsAsked()
const novelsIn = (language: string) => {
  const own = all.filter(novel => novel.language === language).slice(0, 4)
  return own.map(chaptersOf).filter(novel => novel.length > 3)
}
for (const [language, words] of Object.entries<Words>(examples)) {
  const novels = novelsIn(language)
  if (!novels.length || !language.startsWith(wanted)) continue
  await sentences(language, words, novels)
  await paragraphs(language, words, novels, novelsIn(language === 'en' ? 'de' : 'en')[0])
  await titles(language, words, novels)
}
showCounts()
