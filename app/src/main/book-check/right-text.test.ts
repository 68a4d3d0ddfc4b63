// Text that is right as it stands must come through "Fix all" unharmed.

import { expect, test } from 'vitest'
import * as craft from './craft/index.ts'
import { apply, scan } from './rules/index.ts'

function fixAll(text: string, options: craft.CraftOptions = {}) {
  const findings = [...scan([{ text }]).findings, ...craft.scan([{ text }], options)]
  return { findings, text: apply([{ text }], findings).chapters[0].text }
}

const LONG = 'the letter which had lain for three weeks under the blotter in the library'

test.each([
  ['Then Mr. Gray came in. Gray sat down.', 'uk'],
  ['Gray looked up.', 'uk'],
  ['He was at Pearl Harbor. Harbor Street was empty.', 'uk'],
  ['She joined the Labour Party. Labour won.', 'us'],
  ['The gas meter ticked. He metered the oil.', 'uk'],
  ['Both analyses agreed.', 'us'],
  ['Of course, that was not the whole story.', ''],
  ['Here is where my story begins.', ''],
  ['Here is the next chapter of my life.', ''],
  ['Of course, here is the first chapter of my life.', ''],
  ['I can’t help it, can I?', ''],
  ['I cannot write to her now, can I?', ''],
  ['I’m sorry, but I can’t marry you!', ''],
  ['Would you like me to stay?', ''],
  ['Note: the key is under the mat.', ''],
  ['Word count was never her strength.', ''],
  ['If I take you you’ll have to be good.', ''],
  ['If I take you you will be good.', ''],
  ['They went by by-ways, stopping a passer-by by the well.', ''],
  [`${'She saw the Eltons there, '.repeat(6)}at Elton's house, by Elton’s gate.`, ''],
  ['It rained. She wrote the letter. He gave it to Mr. Knightley at last.', ''],
  ['It rained. She wrote. He lived on Baker St. It was enough.', ''],
  ['It rained. She wrote. The price fell to 3.5 at last.', ''],
  ['It rained. She wrote. “Stop!” Tom said at last.', ''],
  ['It rained. *She wrote. It was enough.*', ''],
  [`He gave Mr. Hale ${LONG}.\nIt was late by then, and nobody came. She hid from Mr. Hale ${LONG}.`, ''],
  [`“I found ${LONG}.”\nShe would not hear of it at all, and said so. “I found ${LONG}. Truly.”`, ''],
])('%j stays as it is', (text, english) => expect(fixAll(text, { english }).text).toBe(text))

test.each([
  ['He centered it, centering the color.', 'uk', 'He centred it, centring the colour.'],
  ['Mr. Gray had gray hair.', 'uk', 'Mr. Gray had grey hair.'],
  ['The meter was ten meters off.', 'uk', 'The meter was ten metres off.'],
  ['“Colours fade,” he said.', 'us', '“Colors fade,” he said.'],
  ['Certainly! Here is the revised chapter.\n\nIt rained.', '', 'It rained.'],
  ['It rained.\n\nI cannot fulfil this request', '', 'It rained.'],
  ['It rained.\n\nLet me know if you’d like any changes!', '', 'It rained.'],
  [
    `He gave Mr. Hale ${LONG}.\nIt was late by then, and nobody came. He gave Mr. Hale ${LONG}.`,
    '',
    `He gave Mr. Hale ${LONG}.\nIt was late by then, and nobody came. `,
  ],
])('what is wrong in %j is still put right', (text, english, right) =>
  expect(fixAll(text, { english }).text).toBe(right),
)

test('a surname has no say in the book’s English', () => {
  const { text } = fixAll(`${'Then Mrs Gray came. '.repeat(9)}\nThe colour was grey, and so was the color.`)
  expect(text).toContain('The colour was grey, and so was the colour.')
})

test('what is in doubt is told of without a change; what is plainly right is not told of', () => {
  const told = (text: string) => fixAll(text, { english: 'uk' }).findings.map(({ kind, quote }) => `${kind}: ${quote}`)
  expect(told('The gas meter ticked.')).toEqual(['spelling: meter'])
  expect(told('Here is where my story begins.')).toEqual(['leftover: Here is where my story begins.'])
  expect(told('It rained. She wrote. He told Mr. Hale at last.')).toEqual(['coda: He told Mr. Hale at last.'])
  expect(told('I can’t help it, said Mr. Gray.')).toEqual([])
})

test('a sentence for the AI never ends at a title or an initial', () => {
  const text = 'So did I. He met Mr. Hale and J. Pell at No. 5. They left.'
  expect(craft.sentenceAt(text, text.indexOf('Hale')).text).toBe('He met Mr. Hale and J. Pell at No. 5.')
})
