import { expect, test } from 'vitest'
import { layChanges } from './lay-changes.ts'
import type { BookFinding } from './types.ts'

const text = 'It rained.\n\nIt was the the end of it all.\n\nIt was the the end of it all.'
const twice = text.lastIndexOf('It was')
const change = (id: string, at: number, quote: string, rest: Partial<BookFinding>) =>
  ({ id, kind: 'repeat', at, quote, fix: '', ...rest }) as BookFinding

const slip = change('slip', text.lastIndexOf('the the'), 'the the', { kind: 'double-word', fix: 'the' })
const copy = change('copy', twice, text.slice(twice), { cut: true })

test('what is taken out takes the slips inside it along', () => {
  expect(layChanges(text, [slip, copy])).toEqual({ text: text.slice(0, twice).trimEnd(), done: ['copy', 'slip'] })
})

test('what continuity asks of a line keeps it', () => {
  const fact = change('fact', twice, 'It was', { kind: 'continuity', fix: 'It is' })
  const { text: now, done } = layChanges(text, [copy, fact])
  expect([now.endsWith('It is the the end of it all.'), done]).toEqual([true, ['fact']])
})
