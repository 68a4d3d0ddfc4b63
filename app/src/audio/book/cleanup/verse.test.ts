import { expect, test } from 'vitest'
import { cleanText } from './clean.ts'

const paragraphs = (text: string) => cleanText(text).text.split('\n\n')
const linesOf = (text: string) => text.split('\n').filter(Boolean)

test.each([
  [
    'in long lines, as broken at a width',
    `Souvent, pour s’amuser, les hommes d’équipage
Prennent des albatros, vastes oiseaux des mers,
Qui suivent, indolents compagnons de voyage,
Le navire glissant sur les gouffres amers.

À peine les ont-ils déposés sur les planches,
Que ces rois de l’azur, maladroits et honteux,
Laissent piteusement leurs grandes ailes blanches`,
  ],
  [
    'without marks and capitals',
    `la pluie tombe
sur le quai

personne n’attend
le tramway de six heures
qui ne vient pas

et la rivière continue
sans nous`,
  ],
  [
    'that runs on from line to line',
    `Sein Blick ist vom Vorübergehn der Stäbe
so müd geworden, dass er nichts mehr hält.
Ihm ist, als ob es tausend Stäbe gäbe
und hinter tausend Stäben keine Welt.

Der weiche Gang geschmeidig starker Schritte,
der sich im allerkleinsten Kreise dreht`,
  ],
  [
    'whose sentences end inside its lines',
    `I wake. The boats are
knocking, one against the other.
Nobody is up. I put
the kettle on and wait
for the tide. It is late.

My father never spoke of it. He
kept the lamp lit
and went down each night to the quay
with the dog. Then
he stopped.`,
  ],
  [
    'in numbered parts',
    ['I', 'II', 'III', 'IV']
      .map(number => `${number}\nthe tide goes out,\nand nobody waves,\nnot even the gull`)
      .join('\n\n'),
  ],
])('each line of verse is heard: %s', (_, poem) => expect(paragraphs(poem)).toEqual(linesOf(poem)))

test('what is said over several lines stays in one piece', () => {
  const poem = `The boats are knocking on the quay,
And nobody is there to see,
“Come home,” the old lamp says to me,
“Before the tide,
before the sea.”`
  expect(paragraphs(poem.replace('tide,\n', 'tide,”\n').replace('before the sea', '“before the sea'))).toHaveLength(5)
  expect(paragraphs(`${poem}\n\n${poem}`)).toHaveLength(2)
})

test.each([
  [
    'German, with its many capitals',
    'Der alte Kapitän stand am Kai und wartete auf das Boot und auf die Frau mit dem Korb, weil ',
  ],
  ['English', 'The old captain stood on the quay and waited, as he did each night, for a boat that never came and '],
])('prose that was broken at a width is joined: %s', (_, sentence) => {
  const typed = `${sentence.repeat(5)}es spät war.`.replace(/(.{50,64}) /g, '$1\n')
  expect(paragraphs(`${typed}\n\n${typed}`)).toEqual([typed, typed].map(text => text.replaceAll('\n', ' ')))
})

test.each([28, 36, 44])('prose from a narrow column is no verse, whatever its width (%d)', width => {
  const typed =
    'The old captain stood on the quay and waited for a boat. It never came. Nobody had the heart to tell him so, and ' +
    'he had a lamp with him, a stick and a small brown dog. When the bells rang he went home. The dog went first.'
  const column = `${typed} `.replace(new RegExp(`(?=(.{1,${width}}) )\\1 `, 'g'), '$1\n').trim()
  expect(column.split('\n').length).toBeGreaterThan(4)
  expect(paragraphs(`${column}\n\n${column}`)).toHaveLength(2)
})

test('a play’s speeches stay with their speakers', () => {
  const speech = (name: string) =>
    `${name}\tI pray thee, gentle cousin, to be merry,\nAnd love no man in earnest, nor in jest.`
  const play = ['CELIA', 'ROSALIND', 'CELIA', 'ROSALIND', 'DUKE FREDERICK'].map(speech).join('\n\n')
  expect(paragraphs(play)).toHaveLength(5)
})
