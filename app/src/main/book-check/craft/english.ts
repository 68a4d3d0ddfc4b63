import { type Spelled, spellingFinder } from '../rules/spelling.ts'
import { lower } from '../rules/text.ts'
import type { Draft } from './draft.ts'
import lists from './lists.json' with { type: 'json' }

const find = spellingFinder(lists.pairs, ['s', 'ed', 'ing', 'ly', 'er', 'ers', 'ful'])

/** Either word may be right in either English: they have no say, and change only where the book uses both. */
const EITHER = new Set(['toward', 'mom'])
const hasNoSay = (pair: number) => EITHER.has(lists.pairs[pair][0])

const ENGLISH = ['American', 'British']
const MOST = 40

/** Gives the book one spelling: the one the author asked for, or else the one it mostly uses. */
export function oneEnglish(draft: Draft) {
  /** For each pair, the places of its American and of its British word. */
  const uses = lists.pairs.map((): (Spelled & { chapter: number })[][] => [[], []])
  draft.chapters.forEach((text, chapter) => {
    for (const found of find(text.lower)) uses[found.pair][found.side].push({ ...found, chapter })
  })
  const votes = [0, 1].map(side =>
    uses.reduce((sum, places, pair) => sum + (hasNoSay(pair) ? 0 : places[side].length), 0),
  )
  const asked = ['us', 'uk'].indexOf(draft.options.english ?? '')
  const ours = asked >= 0 ? asked : votes[0] >= votes[1] ? 0 : 1
  const theirs = 1 - ours
  const changes = (pair: number) => uses[pair][theirs].length > 0 && (!hasNoSay(pair) || uses[pair][ours].length > 0)

  const inOurs = (text: string) => {
    let changed = ''
    let from = 0
    for (const { pair, side, ending, at, length } of find(lower(text))) {
      if (side === ours || !changes(pair)) continue
      const word = lists.pairs[pair][ours] + ending
      changed += text.slice(from, at) + (/\p{Lu}/u.test(text[at]) ? word[0].toUpperCase() + word.slice(1) : word)
      from = at + length
    }
    return changed + text.slice(from)
  }

  lists.pairs.forEach((words, pair) => {
    if (!changes(pair)) return
    const n = uses[pair][ours].length
    let told = 0
    for (const { chapter, at, length } of uses[pair][theirs]) {
      if (told === MOST) return
      const { text, sentenceAt } = draft.chapters[chapter]
      const sentence = sentenceAt(at)
      if (draft.isTaken(chapter, sentence.at)) continue
      const fix = inOurs(sentence.text)
      if (fix === sentence.text) continue
      draft.take(chapter, sentence.at)
      const spelled = `“${text.slice(at, at + length)}” is spelled the ${ENGLISH[theirs]} way`
      const why =
        asked >= 0
          ? `${spelled}; the brief asks for ${ENGLISH[ours]} English, which spells it “${words[ours]}”`
          : `${spelled}; the book spells it “${words[ours]}”${n ? ` ${n} times` : ''} and is ${ENGLISH[ours]} English`
      draft.add('spelling', chapter, sentence.at, sentence.text, why, { fix, ai: false })
      told++
    }
  })
}
