// Text that is right as it stands must come through "Fix all" unharmed.

import { expect, test } from 'vitest'
import { apply, scan } from '../book-rules/index.ts'
import * as craft from './craft/index.ts'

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
  ['Many many years ago, at Bora Bora, on a bad bad road. Aye aye, you wicked wicked boy.', ''],
  ['What it was was a mistake. The man I spoke to to get the key was out. Nous nous aimons.', ''],
  ['Corrió hacia el muelle. ¡¡¡Socorro!!! Nadie vino.', ''],
  ['Add a ! to it, count 1..5, and look at Amazon.Com for the rest.', ''],
  [`${'She rang for Julian, '.repeat(5)}and then for Julia.`, ''],
  [`${'She sang of Ireland, '.repeat(5)}never of Iceland.`, ''],
  [`${'He wrote to Francis, '.repeat(5)}never to Frances.`, ''],
  ['Shall I continue to love him, when he has made such a scene?', ''],
  ['Let me know if you’d like the room, and I will draft a lease.', ''],
  ['It rained.\n\nEnd of Part One\n\n**Dear Mother,**\n\nShe was **not** going.', ''],
  ['In 17** I came to B***, where Lady M* kept house.\nThe sum was 3 * 4.', ''],
  ['‘You are going to marry him.’\n‘Going to marry him!’\n“I don’t know.”\n“I don’t know?”', ''],
  ['And miles to go before I sleep,\nAnd miles to go before I sleep.', ''],
  [`“Give me ${LONG}.”\nThe second pig was no wiser.\n“Give me ${LONG}.”`, ''],
  [`He gave Mr. Hale ${LONG}.\nIt was late by then, and nobody came. He gave Mr. Hale ${LONG}.`, ''],
  [`He burned ${LONG}.\nNobody saw.\nHe burned ${LONG}. Or not.`, ''],
  ['They searched the cottage. They slit the mattress. They found nothing.', ''],
  ['The surgeon came. He asked for a lamp. By four the child was breathing at last.', ''],
  ['He knocked. He waited. It was enough. There stood his brother, holding this:', ''],
  ['The sign said “labor” on it. Mum’s the word.', 'uk'],
  ['“Never!” She snapped the fan shut.\n“Where is he?” They said nothing.\n“Home” he called it.', ''],
  ['“If you must know,” he shrugged, “it was the gardener.”', ''],
  ['He sat; she stood. She kept a key; a peppermint; and a letter. Some said proud; others, deaf.', ''],
  ['“It seems to me”—dreamily; she was not alarmed—“that it rains.” He sat; she stood—so; it was late—and left.', ''],
  ['The colour was right. She realized it, and recognized him; he was organizing it.', ''],
  ['She realized it and recognized him.', 'uk'],
  [`${'He ran towards the sea. '.repeat(5)}He turned toward her.`, 'us'],
  ['Those who stayed stayed long. The man I saw saw me. Doo doo doo, they sang.', ''],
  ['“Love is declared,* as he says.”\n\n*Vide a letter from Mr. Hale.', ''],
  ['She knew that he was gone.\n\nHe was gone.\n\nNobody came to the door.\n\nNobody came to the door.', ''],
  [`${'She walked from Buckingham Palace, '.repeat(5)}and came to Buckingham Place, a place with trees.`, ''],
  ['He sat; she stood. When the cook had wept; she came down. He woke at 5 a.m.; nobody else did.', ''],
  ['COMING HOME STOP BRING MONEY STOP MEET THE EVENING TRAIN STOP JACK\n'.repeat(2).trim(), ''],
  [
    `*I ${LONG} burned; ${LONG} I burned, and nobody will find it.*\nShe wept.\n*I ${LONG} burned; ${LONG} I burned, and nobody will find it.*`,
    '',
  ],
  ['A thousand thousand stars. “Night night,” she said. There stood the cow: moo moo!', ''],
  [`${'He ran towards the sea. '.repeat(4)}${'He ran toward her. '.repeat(3)}`, 'uk'],
  [
    'Shall I compare thee to a day; and thou\nArt lovelier; the wind is rough; and thus\nIt shakes the buds; the summer is too short.',
    '',
  ],
  ['T O M   S A W Y E R\n\n*     *     *\n\nIt rained.', ''],
  ['“¡¡¡No!!!”', ''],
  ['Okay, here’s my version.\nI have rewritten the chapter three times.', ''],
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
    `He gave Mr. Hale ${LONG}. He gave Mr. Hale ${LONG}. It was late by then.`,
    '',
    `He gave Mr. Hale ${LONG}. It was late by then.`,
  ],
  [
    `He gave Mr. Hale ${LONG}, and ${LONG} he gave to me.\nIt was late by then, and nobody in the village came or asked. He gave Mr. Hale ${LONG}, and ${LONG} he gave to me.`,
    '',
    `He gave Mr. Hale ${LONG}, and ${LONG} he gave to me.\nIt was late by then, and nobody in the village came or asked.`,
  ],
  [
    'He shut the door door and went went home, as cold as as ever.',
    '',
    'He shut the door and went home, as cold as ever.',
  ],
  [
    'The colour faded. He realised it, recognised her, and organized the rest.',
    '',
    'The colour faded. He realised it, recognised her, and organised the rest.',
  ],
  [
    'The color faded. He realised it, recognising her. The gray sea.',
    '',
    'The color faded. He realized it, recognizing her. The gray sea.',
  ],
  ['She walked walked to to the the door. It was was shut.', '', 'She walked to the door. It was shut.'],
  [`${'He saw Marissa, '.repeat(5)}and Marisa saw him.`, '', `${'He saw Marissa, '.repeat(5)}and Marissa saw him.`],
  ['“Ready?” She asked softly. “Sure,” he nodded.', '', '“Ready?” she asked softly. “Sure.” He nodded.'],
  ['He sat; she stood. It rained; the old road was long.', '', 'He sat; she stood. It rained. The old road was long.'],
])('what is wrong in %j is still put right', (text, english, right) =>
  expect(fixAll(text, { english }).text).toBe(right),
)

const said = (n: number) => `“Where is number ${n}?” asked the keeper, and looked at the water.\n\n“Gone,” she said.`
const scene = (from: number) => Array.from({ length: 6 }, (_, n) => said(from + n)).join('\n\n')

test.each([
  [
    'goes whole, with its short lines',
    `${scene(0)}\n\nIt rained.\n\n${scene(0)}\n\nMorning came.`,
    `${scene(0)}\n\nIt rained.\n\nMorning came.`,
  ],
  ['goes as often as it was pasted in a row', `${scene(0)}\n\n${scene(0)}\n\n${scene(0)}`, scene(0)],
  ['goes though it is one paragraph', Array(4).fill(`He burned ${LONG}.`).join('\n\n'), `He burned ${LONG}.`],
  [
    'keeps one of its breaks',
    `${scene(0)}\n\n***\n\n${scene(0)}\n\n***\n\nMorning came.`,
    `${scene(0)}\n\n***\n\nMorning came.`,
  ],
  [
    'stays where it was written anew',
    `${scene(0)}\n\nIt rained.\n\n${scene(0).replace('number 3', 'the third')}\n\nMorning came.`,
    '',
  ],
  ['stays where it comes time and again', `${scene(0)}\n\nIt rained.\n\n${scene(0)}\n\nIt snowed.\n\n${scene(0)}`, ''],
])('a scene that a chapter has twice %s', (_, text, right) => expect(fixAll(text).text).toBe(right || text))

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
