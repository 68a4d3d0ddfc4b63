import { expect, test } from 'vitest'
import { bookPlan } from './book-notes.ts'
import { rulesPlan } from './line-notes.ts'

const text = 'When Bram left, Ilse and Émile took Sandra to Leicester, where Анна and O’Dell’s khedive slept.'
const cast = ['Bram', 'Ilse', 'Sandra'].map(name => ({ key: name.toLowerCase(), name, gender: 'neutral' as const }))
const lines = [{ id: 'l', text, voice: 'narrator', quote: false }]

/** What both planners make of a note: they read it alike. */
function respelled(note: string) {
  const plans = [bookPlan(note, { lines, cast }), rulesPlan(note, lines, cast).fixes]
  const words = plans.map(plan =>
    plan.flatMap(each => (each.type === 'pronounce' ? `${each.written} = ${each.spoken}` : [])),
  )
  expect(words[0]).toEqual(words[1])
  return words[0].join()
}

test.each([
  'When Bram leaves there should be a pause',
  'Ilse should sound tired',
  'Ilse should be a woman',
  'Ilse should be louder',
  'Ilse should be LOUDER',
  'Sandra should sound sadder',
  'Sandra should sound “softer”',
  'Sandra should sound “posh”',
  '“Sandra” should sound like thunder',
  '“khedive” should sound like it does in French',
  'Sandra should be “tired and old”',
  'Bram should sound "like a king"',
  'It should sound like “a storm” when Bram speaks',
  'Bram sounds like a robot',
  'Bram should sound like Bramwell’s uncle',
  'Bram should sound like Ilse',
  'Bram should be high-pitched',
  'Bram should be pronounced clearly',
  'Ilse shouldn’t be said like that',
  '“Ilse” should never sound like EEL-see',
  'Ilse sounds like EEL-see',
  'Ilse was said wrong, it sounds like EEL-see',
  'Bram should sound like well-read people',
  'Ilse is mispronounced as EEL-see',
  'Ilse was pronounced like EEL-see',
  'They say “Ilse” like “EEL-see”',
  'Don’t say “Ilse” like “EEL-see”',
  'Say “Bram” like a king',
  'Say “khedive” like thunder',
])('no word is said otherwise for: %s', note => expect(respelled(note)).toBe(''))

test.each([
  ["It's wrong: “Ilse” should sound like EEL-suh", 'Ilse = EEL-suh'],
  ["It doesn't work. 'Ilse' should be 'EEL-suh'", 'Ilse = EEL-suh'],
  ['Bram is fine, but Ilse should be EEL-suh everywhere', 'Ilse = EEL-suh'],
  ['Émile should sound like ay-MEEL', 'Émile = ay-MEEL'],
  ['Leicester should sound like Lester in this book', 'Leicester = Lester'],
  ['Leicester was said wrong, should be Lester', 'Leicester = Lester'],
  ['“Анна” should be “AHN-nah”', 'Анна = AHN-nah'],
  ['“khedive” should sound like keh-DEEV', 'khedive = keh-DEEV'],
  ['‘O’Dell’ should be oh-DELL', 'O’Dell = oh-DELL'],
  ['Émile should be said like “a-meel”', 'Émile = a-meel'],
  ['Leicester should be “Lester”', 'Leicester = Lester'],
  ['Leicester should be pronounced Lester', 'Leicester = Lester'],
  ['“khedive” should sound like cadeev', 'khedive = cadeev'],
  ['“slept” should sound like zzz', 'slept = zzz'],
  ['Ilse sounds like EEL-see, it should be EEL-suh', 'Ilse = EEL-suh'],
  ['Ilse is said like EEL-see but should be said like EEL-suh', 'Ilse = EEL-suh'],
  ['It should be slower, and Ilse should sound like EEL-suh', 'Ilse = EEL-suh'],
  ['Leicester should sound like les-tuh', 'Leicester = les-tuh'],
  ['Émile was said wrong, say it like aymil', 'Émile = aymil'],
  ['Say “khedive” like “cadeev” everywhere in the book', 'khedive = cadeev'],
])('%s', (note, word) => expect(respelled(note)).toBe(word))

test('a word said wrong without a sure respelling is asked about', () => {
  expect(rulesPlan('Ilse is said wrong', lines, cast).reply).toContain('To fix “Ilse” everywhere, say how it should')
})

test('one word that is nothing like the name is its sound, or asked about where somebody’s voice may be meant', () => {
  const said = [{ ...lines[0], text: 'Then Nguyen came.' }]
  const plan = (note: string, names: string[]) => {
    const { fixes, reply } = rulesPlan(
      note,
      said,
      names.map(name => ({ key: name, name })),
    )
    return fixes.flatMap(fix => (fix.type === 'pronounce' ? fix.spoken : [])).join() || reply
  }
  expect(plan('Nguyen should sound like win', ['Bram'])).toBe('win')
  expect(plan('Nguyen should sound like win', ['Nguyen'])).toContain('To fix “Nguyen” everywhere, say how it should')
  expect(plan('Nguyen should sound like WIN', ['Nguyen'])).toBe('WIN')
  expect(plan('Nguyen should sound like Bram', ['Nguyen', 'Bram'])).toBe('')
  expect(plan('Nguyen should sound like HER', ['Nguyen'])).toBe('')
  expect(plan('The people with Nguyen should sound like thunder', [])).toContain('To fix “Nguyen” everywhere')
})

test.each([
  ['sounds like seer-sha', 'seer-sha'],
  ['sounds like a robot', undefined],
  ['sounds like half-asleep', undefined],
  ['sounds like text-to-speech', undefined],
  ['wrong, sounds like say-or-see', undefined],
  ['sounds like say-or-see instead of seer-sha', undefined],
  ['sounds like see-oh-BAN, should be seer-SHA', 'seer-SHA'],
])('with the word marked: %s', (note, spoken) => {
  const said = [{ ...lines[0], text: 'Then Saoirse came.' }]
  const fixes = rulesPlan(note, said, [{ key: 's', name: 'Saoirse' }], 'Saoirse').fixes
  expect(fixes.flatMap(fix => (fix.type === 'pronounce' ? fix.spoken : []))[0]).toBe(spoken)
})

test.each([
  ['should sound like key', 'key'],
  ['should sound like a key', undefined],
  ['should sound like before', undefined],
])('with a word marked that is nobody’s name: %s', (note, spoken) => {
  const fixes = rulesPlan(note, [{ ...lines[0], text: 'They sat on the quay.' }], cast, 'quay').fixes
  expect(fixes.flatMap(fix => (fix.type === 'pronounce' ? fix.spoken : []))[0]).toBe(spoken)
})

test('titles that are read wrong are still read', () => {
  const told = (note: string) => bookPlan(note, { settings: { sayChapterTitles: true } })
  for (const note of ['Don’t say the names wrong', 'don’t read the chapter titles so fast'])
    expect(told(note).some(({ type }) => type === 'titles')).toBe(false)
  expect(told('Please don’t announce the chapter numbers')).toEqual([{ type: 'titles', on: false }])
})
