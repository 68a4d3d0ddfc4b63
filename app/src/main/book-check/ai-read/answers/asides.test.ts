// What an AI says of its task, in words and languages that nothing here knows, and story that sounds like it.

import { expect, test } from 'vitest'
import { goodLine } from '../judge.ts'
import { repair } from '../repair.ts'
import { readContinuity } from './continuity.ts'
import { readLines, readTitle } from './lines.ts'
import { readGrow } from './paragraphs.ts'

const SENTENCES = {
  en: 'She locked the gate behind her and walked down to the water without a word.',
  de: 'Sie schloss das Tor hinter sich ab und ging ohne ein Wort zum Wasser hinunter.',
  es: 'Cerró la verja tras de sí y bajó hasta el agua sin decir una palabra.',
  ru: 'Она заперла за собой ворота и молча спустилась к воде.',
  ja: '彼女は後ろ手に門を閉め、何も言わずに水辺へと歩いていった。',
  ko: '그녀는 뒤로 문을 잠그고 말없이 물가로 걸어갔다.',
}

/** The new line as it would be offered; '' for none. */
function lineFor(sentence: string, answer: string) {
  const line = repair(sentence, readLines(`[1] ${answer}`, [{ quote: sentence }]).get(0) ?? '')
  return goodLine(sentence, line, '') ? line : ''
}

test.each([
  ['en', 'No changes needed.'],
  ['en', 'It already reads well without a word changed.'],
  ['en', 'She locked the gate and went down (not walked) to the water in silence.'],
  ['en', 'Change "walked" to "ran".'],
  ['en', 'Rewritten: no change'],
  // It broke off.
  ['en', 'She locked the gate behind her and walked down to the'],
  ['de', 'Der Satz ist bereits gut und braucht keine Änderung.'],
  ['es', 'Cambiar «bajó hasta el agua» por «corrió».'],
  ['es', 'La frase ya está bien, no cambiaría ni una palabra.'],
  ['ru', 'Это предложение уже хорошо звучит и не нуждается в правке.'],
  ['ja', 'この文に変更の必要はありません。'],
  ['ko', '이 문장은 그대로 두는 것이 좋습니다.'],
] as const)('in place of a %s sentence: %s', (language, said) => {
  const sentence = SENTENCES[language]
  expect(lineFor(sentence, said)).toBe('')
  expect(readContinuity(`QUOTE: ${sentence}\nFIX: ${said}`, sentence)).toEqual([])
  expect(readTitle(said, 'Chapter 1: Arrival')).toBe('')
})

test.each([
  ['en', 'Without a word she locked the gate and walked to the water.'],
  ['de', 'Wortlos schloss sie das Tor ab und ging hinunter zum Wasser.'],
  ['de', 'Sie schloss das Tor hinter sich ab. Ohne ein Wort ging sie zum Wasser hinunter.'],
  ['ru', 'Заперев ворота, она молча спустилась к воде.'],
  ['ja', '彼女は門を閉めると、黙って水辺へ歩いた。'],
  ['ko', '그녀는 문을 잠그고 조용히 물가로 내려갔다.'],
] as const)('a better %s sentence is taken, and nothing that is said around it: %s', (language, written) => {
  const sentence = SENTENCES[language]
  for (const answer of [
    written,
    `Hier ist er: ${written}`,
    `Gladly! “${written}”`,
    `${written} So liest es sich flüssiger.`,
    `${written} (Без изменений по смыслу.)`,
    `${written} (Statt: ${sentence})`,
    `はい。${written} これでいかがでしょうか？`,
    `${written} — Tighter now.`,
    `${sentence} → ${written}`,
    `A) ${written} B) ${sentence}`,
  ])
    expect(lineFor(sentence, answer)).toBe(written)
})

test.each([
  ['It was twenty to nine when the last ferry left.', 'It was 8:40 when the last ferry left.'],
  ['“Where is the key?” he asked. “You had it last.”', '“Where is the lamp?” he asked. “You had it last.”'],
  ['The dog barked. The children ran back to the house.', 'The dog barked, and the children ran back to the house.'],
  ['Ivo said: “I have lived here for a year.”', 'Nell said: “I have lived here for a year.”'],
  ['彼は二年前に小さな船を売った。', '彼は三年前に小さな船を売った。'],
  ['彼は港で温かい茶を飲んでいた。', '彼は港で温かいコーヒーを飲んでいた。'],
])('in %s the least change is taken to the letter, and gets a lost end mark back', (sentence, fix) => {
  const fixFor = (said: string) => readContinuity(`QUOTE: ${sentence}\nFIX: ${said}`, sentence)[0]?.fix
  expect([fixFor(fix), fixFor(`Korrektur: ${fix} Das war der einzige Fehler.`)]).toEqual([fix, fix])
  expect(lineFor(sentence, fix.replace(/[.。]$/, ''))).toBe(fix)
})

test.each([
  ['Dear Ivo: I shall come on Monday.', 'Dear Nell: I shall come on Monday.'],
  ['Abends ging sie noch einmal allein zu Frl. Stein.', 'Abends ging sie noch einmal allein zu Frl. Berg.'],
])('a mark inside the sentence itself parts no remark from it: %s', (sentence, fix) =>
  expect(readContinuity(`QUOTE: ${sentence}\nFIX: ${fix}`, sentence)).toMatchObject([{ fix }]),
)

test('what the AI left unsaid of the book is not lost with its remarks', () => {
  const sentence = 'He ran home; the rain came down on the roofs of the town.'
  expect(lineFor(sentence, 'He ran home. It poured. I cut the rest.')).toBe('')
})

test('a paragraph that only gets its missing mark is a new one', () => {
  const quote = '“I will go home now, he said. Nobody answered. “It is late.'
  const fixed = '“I will go home now,” he said. Nobody answered. “It is late.”'
  const read = (said: string) => readLines(`[1] ${said}`, [{ quote }]).get(0)
  expect([read(fixed), read(`${quote}”`), read(`The paragraph “${quote}” is fine.`)]).toEqual([fixed, `${quote}”`, ''])
})

test('a sentence that only sounds like a remark may be corrected', () => {
  const sentence = '“No changes needed,” said the editor in London.'
  const fix = sentence.replace('London', 'Leeds')
  expect(readContinuity(`QUOTE: ${sentence}\nFIX: ${fix}`, sentence)).toMatchObject([{ fix }])
  expect(readContinuity(`QUOTE: ${sentence}\nFIX: Change "London" to "Leeds".`, sentence)).toEqual([])
  expect(readContinuity(`QUOTE: ${sentence}\nFIX: It should be ${fix}`, sentence)).toEqual([])
})

const AFTER = 'Marisol rowed out past the customs house before dawn.'
const NEW = `Then ${Array.from({ length: 99 }, (_, n) => `w${n}`).join(' ')}.`

/** The new lines that go into the chapter. */
function grown(lines: string[], chapter = AFTER) {
  const growth = readGrow(`AFTER: ${AFTER}\nNEW:\n${lines.join('\n\n')}`, chapter)
  return 'fix' in growth ? growth.fix.split('\n\n').slice(1) : growth.failed
}

test.each([
  'Here are the new paragraphs:',
  'These new paragraphs deepen the moment between Marisol and the sea.',
  'Ich hoffe, das passt so! Soll ich noch mehr schreiben?',
  '(Unas 200 palabras)',
  'Примечание: я сохранил время и лицо.',
  '如果需要，我可以继续写。',
  'آمل أن يعجبك هذا.',
  '- Kept the tense',
  '---',
])('around new paragraphs, wherever the AI marks their end: %s', said => {
  expect(grown([said, NEW, said])).toEqual([NEW])
  expect(grown([said, NEW, said, 'END'])).toEqual([NEW])
  expect(grown([NEW, 'END', said, NEW])).toEqual([NEW])
})

test.each([
  'She was gone.',
  'To be continued.',
  'Would you like me to continue?',
  'Note: bring the blue key.',
  'Я не вернусь.',
  '她已经走了。',
])('story stays between new paragraphs: %s', said => expect(grown([NEW, said, NEW])).toEqual([NEW, said, NEW]))

test.each([
  '“Would you like me to continue?” he asked.',
  'He shook his head. “No changes needed.”',
  '— Je ne peux pas vous aider.',
  '„Es tut mir leid, aber dabei kann ich nicht helfen.“',
  '「もう行くよ。」',
])('and what somebody says in it stays at its end too: %s', said => expect(grown([NEW, said])).toEqual([NEW, said]))

test('of two versions of the new paragraphs the first is taken', () => {
  const other = NEW.replace('Then', 'Later')
  expect(grown(['Option 1:', NEW, 'Option 2:', other])).toEqual([NEW])
  expect(grown(['Erste Fassung:', 'Kurz.', NEW, NEW, 'Zweite Fassung:', other])).toEqual([NEW, NEW])
  expect(grown([`Version 1: ${NEW}`, `Version 2: ${other}`])).toEqual([NEW])
  for (const [one, two] of [
    ['A)', 'B)'],
    ['1.', '2.'],
    ['Version A', 'Version B'],
    ['The quieter take:', 'The louder take:'],
    ['Перша спроба', 'Друга спроба'],
    ['案Ａ', '案Ｂ'],
    ['"""', '"""'],
  ])
    expect(grown([one, NEW, two, other]), one).toEqual([NEW])
  expect(grown([`A) ${NEW}`, `B) ${other}`])).toEqual([NEW])
  expect(grown([`Draft A: ${NEW}`, `Draft B: ${other}`])).toEqual([NEW])
  expect(grown([NEW, `AFTER: ${AFTER}`, 'NEW:', other])).toEqual([NEW])
})

test('a letter, a sign or a scene break within new paragraphs is no label', () => {
  const story = [NEW, 'Dear Ivo,', NEW, 'CLOSED', NEW, '* * *', NEW]
  expect([grown(story), grown(['Here are the new paragraphs:', ...story])]).toEqual([story, story])
})

test('nor is what the story itself lists, and what the chapter sets off as well', () => {
  const story = [
    NEW,
    'The card asked what she feared.',
    'A) The sea',
    'B) The dark',
    'That left plan B: she would swim.',
    NEW,
  ]
  expect([grown(story), grown(['Here are the new paragraphs:', ...story])]).toEqual([story, story])
  const diary = `Monday\n${AFTER}\nTuesday\nIt rained.`
  expect(grown(['Wednesday', NEW, 'Thursday', NEW], diary)).toEqual([NEW, 'Thursday', NEW])
})

test('what stays reads whole, and short paragraphs are no remarks among their like', () => {
  expect(grown([NEW, `On the card stood ${'one word after another '.repeat(7)}:`])).toEqual([NEW])
  expect(grown([NEW, '- Ya voy.'], `${AFTER}\n- ¿Vienes?`)).toEqual([NEW, '- Ya voy.'])
  const short = Array.from({ length: 8 }, (_, n) => `The boat went by house ${n}, and nobody looked out.`)
  expect(grown([...short, 'Kept it short.'])).toEqual(short)
})

test('a title is set as its language sets it', () => {
  const text = 'La tempête approchait, et le gardien du phare comptait les bateaux. '.repeat(5)
  expect(readTitle('La tempête', 'Chapitre 1 : Départ', text)).toBe('Chapitre 1 : La tempête')
  expect(readTitle('Gardez le phare tel quel', 'Chapitre 1 : Départ', text)).toBe('')
  expect(readTitle('Название: Последний паром', 'Глава 1: Отъезд')).toBe('Глава 1: Последний паром')
  expect(readTitle('Ich schlage „Die letzte Fähre“ vor.', 'Kapitel 1: Abreise')).toBe('Kapitel 1: Die letzte Fähre')
  expect(readTitle('„Abschied“', 'Kapitel 1: Abreise')).toBe('Kapitel 1: Abschied')
  expect(readTitle('The Last Ferry (it sums up the chapter)', 'Arrival')).toBe('The Last Ferry')
})

test.each([
  ['How about “Down the Rabbit-Hole”?', 'Down the Rabbit-Hole'],
  ['Wie wäre es mit „Die letzte Fähre“?', 'Die letzte Fähre'],
  ['「最後の渡し船」はどうでしょう？', '最後の渡し船'],
  ['# The Last Ferry', 'The Last Ferry'],
  ['The Last Ferry / The Long Night', 'The Last Ferry'],
  ['“The Last Ferry” or “The Long Night”', 'The Last Ferry'],
  ['The “Mary Rose”', 'The “Mary Rose”'],
  ['“The ‘Mary Rose’”', 'The ‘Mary Rose’'],
  ['“Who Goes There?”', 'Who Goes There?'],
  ['“The Keeper’s Night', 'The Keeper’s Night'],
])('of %s only the title is taken, and all of it', (answer, title) => {
  // The chapter has the words that the AI asks with, too.
  const text = `${title} was about it. How, wie wäre es mit ihm? The last ferry left in the long night, down the hole.`
  expect(readTitle(answer, 'Chapter 1: Arrival', text)).toBe(`Chapter 1: ${title}`)
})
