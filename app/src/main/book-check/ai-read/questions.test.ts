import { expect, test } from 'vitest'
import type { BookFinding } from '../types.ts'
import { continuityQuestion, linesQuestion, noteQuestion } from './questions.ts'
import { before, budgetOf } from './story-so-far.ts'

const book = (...notes: ([string, ...string[]] | null)[]) => ({
  chapters: notes.map((_, id) => ({ id })),
  notes: Object.fromEntries(
    notes.flatMap((note, id) => (note ? [[id, { summary: note[0], facts: note.slice(1), hash: '' }]] : [])),
  ),
})

test('the budget follows the context between its bounds', () => {
  expect([4096, 8192, 16_384].map(tokens => budgetOf(tokens).toFixed(1))).toEqual(['6000.0', '9574.4', '26000.0'])
})

test('the story so far has each noted chapter, and each fact once under its latest chapter', () => {
  const notes = book(['One.', 'Ivo is forty', 'Nell is away'], null, ['Three.', 'ivo is  forty'], ['Four.', 'Later'])
  expect(before(notes, 3, 6000)).toEqual({
    story: 'Chapter 1: One.\nChapter 3: Three.',
    facts: '- Nell is away (ch 1)\n- ivo is  forty (ch 3)',
  })
  expect(continuityQuestion(before(notes, 0, 6000), { place: 0, title: '', text: '' }).user).toContain('\n(none)\n')
})

test('in a long book the oldest chapters and facts give way', () => {
  const notes = book(
    ...Array.from({ length: 60 }, (_, n): [string, string] => ['word '.repeat(140), `${n} `.padEnd(88, 'x')]),
  )
  const { story, facts } = before(notes, 60, 6000)
  const lengths = story.split('\n').map(line => line.length)
  expect([story.length <= 3300, story[0], lengths.slice(-4)]).toEqual([true, '…', [272, 612, 612, 612]])
  expect([facts.split('\n').length, facts.endsWith('(ch 60)')]).toEqual([27, true])
})

test('questions keep to their size', () => {
  const { user } = noteQuestion({ place: 0, title: 'Salt', text: 'estuary '.repeat(6000) })
  expect([user.length < 30_040, user.slice(-13)]).toEqual([true, ' estuary…\n"""'])
  const batch = [100, 160].map(length => ({ quote: 'x'.repeat(length), why: 'Why' }) as BookFinding)
  expect(linesQuestion(undefined, batch).max).toBe(301)
})
