import LISTS from './word-lists.json'

const pairsOf = (groups: readonly string[]) =>
  groups.flatMap(group => {
    const words = group.split('/')
    return words.flatMap(a => words.filter(b => b !== a).map(b => `${a}|${b}`))
  })

const SOUND_ALIKE = new Set(pairsOf([...LISTS.sameSound, ...LISTS.samePhrase]))
const OLD_SPELLING = new Map(Object.entries(LISTS.oldSpelling))
const CONTRACTIONS = new Map(Object.entries(LISTS.contractions).map(([short, long]) => [short, long.split(' ')]))
const DIALECT = new Map(Object.entries<string[]>(LISTS.dialect))
const SOUNDS = new Set(LISTS.sounds)

/** Words too plain to be a misreading worth telling. */
export const PLAIN: ReadonlySet<string> = new Set(LISTS.plain)

/** Whether a written text sounds like the heard one; each is a word or a phrase, normalised. */
export const soundsAlike = (written: string, heard: string) => SOUND_ALIKE.has(`${written}|${heard}`)

/** A contraction's words, written out; any other word is itself. */
export const writtenOut = (word: string): readonly string[] => CONTRACTIONS.get(word) ?? [word]

/** Words with the same key differ only by British, American or older spelling. */
export const spellKey = (word: string) =>
  (OLD_SPELLING.get(word) ?? word)
    .replace(/^(.{3,})our(?=(?:masters?|sides?|fronts?|craft|walls?)$)/, '$1or')
    .replace(/^(.{2,})our(?=(?:s|ed|ing|able|ably|ites?|itism|ful|fully|less|hoods?|ly|ers?|al|ists?)?$)/, '$1or')
    .replace(/is(e|es|ed|ing|ation)$/, 'iz$1')
    .replace(/ys(e|es|ed|ing)$/, 'yz$1')
    .replace(/([^aeiou])re(s?)$/, '$1er$2')
    .replace(/(.)\1/g, '$1')
    .replace(/(.{5,}[^aeiouy])e$/, '$1')

const MOST_READINGS = 256

/** Whether the heard words are the written ones, once each dialect word may stand for a standard one. */
export function dialectSame(written: readonly string[], heard: readonly string[]) {
  if (!written.some(word => DIALECT.has(word))) return false
  const choices = written.map(word => [...(DIALECT.get(word) ?? []), word])
  if (choices.reduce((product, { length }) => product * length, 1) > MOST_READINGS) return false
  const aim = heard.join(' ')
  let readings = ['']
  for (const forms of choices) {
    const said = forms.map(form => form.split(' ').flatMap(writtenOut).join(' '))
    readings = readings.flatMap(start => said.map(form => (start ? `${start} ${form}` : form)))
  }
  return readings.includes(aim)
}

/** Whether a word is a noise: its spelling is anybody's guess. */
export const isSound = (word: string) =>
  SOUNDS.has(word) || /^(.)\1{2,}$/.test(word) || /^(?:ha|he|hu|ku|ka|pu|wa)+h?$/.test(word)
