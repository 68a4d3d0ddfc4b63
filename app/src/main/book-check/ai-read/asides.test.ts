// What an AI says of its task, in words and languages that nothing here knows, and story that sounds like it.

import { expect, test } from 'vitest'
import { readContinuity } from './answers/continuity.ts'
import { readLines, readTitle } from './answers/lines.ts'
import { readGrow } from './answers/paragraphs.ts'
import { goodLine } from './judge.ts'
import { repair } from './repair.ts'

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
  ['en', 'She locked the gate and went down to the water in silence. I removed the rest.'],
  ['en', 'She locked the gate and went down (not walked) to the water in silence.'],
  ['en', 'Change "walked" to "ran".'],
  ['en', 'Rewritten: no change'],
  ['en', 'Without a word she locked the gate and walked to the water. — Tighter now.'],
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
  ['ru', 'Заперев ворота, она молча спустилась к воде.'],
  ['ja', '彼女は門を閉めると、黙って水辺へ歩いた。'],
  ['ko', '그녀는 문을 잠그고 조용히 물가로 내려갔다.'],
] as const)('a better %s sentence is taken, also behind a label', (language, written) => {
  expect(lineFor(SENTENCES[language], written)).toBe(written)
  expect(lineFor(SENTENCES[language], `Hier ist er: ${written}`)).toBe(written)
})

test('a sentence that only sounds like a remark may be corrected', () => {
  const sentence = '“No changes needed,” said the editor in London.'
  const fix = sentence.replace('London', 'Leeds')
  expect(readContinuity(`QUOTE: ${sentence}\nFIX: ${fix}`, sentence)).toMatchObject([{ fix }])
  expect(readContinuity(`QUOTE: ${sentence}\nFIX: Change "London" to "Leeds".`, sentence)).toEqual([])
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
})
