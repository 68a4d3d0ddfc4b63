import { expect, test } from 'vitest'
import { briefLine, brokenOffLine, mins, readSoFar, runLine, savedLine, wholeRead } from './check-words.ts'
import { wordChanges } from './word-changes.ts'

test('times', () => {
  expect([89, 90, 3600, 5400].map(mins)).toEqual([
    'about a minute',
    'about 2 minutes',
    'about 1 hour',
    'about 1.5 hours',
  ])
})

test('the progress line tells the whole read’s time only when the rest is long', () => {
  const progress = { stage: 'lines', chapter: 4, done: 2, total: 9, eta: 600 } as const
  const first = { ...progress, chapter: 0, eta: 0, waits: true }
  const busy = { ...first, waits: 'busy' } as const
  expect([runLine(first, 900), runLine(busy, 900), runLine(progress, 120), runLine(progress, 3000)]).toEqual([
    'Waiting for the AI to finish something else · Writing better lines · 2 of 9',
    'Waiting for the AI · Writing better lines · 2 of 9',
    'Writing better lines · chapter 4 · 2 of 9 · about 10 minutes left in this step',
    'Writing better lines · chapter 4 · 2 of 9 · about 10 minutes left in this step, about 1 hour for the whole read',
  ])
})

test('what a save did, and what one that failed has left', () => {
  const audiobooks = [{ pid: '', title: '', added: 0, edited: 1, sentences: 3 }]
  expect(savedLine({ saved: 1, chaptersChanged: 1, missed: 2, audiobooks })).toBe(
    '1 change saved into 1 chapter. 2 no longer fitted the words and were left. The audiobook has the new words and records the 3 changed sentences.',
  )
  const one = [{ ...audiobooks[0], sentences: 1 }]
  expect(savedLine({ saved: 1, chaptersChanged: 1, missed: 1, audiobooks: one })).toMatch(
    /1 no longer fitted the words and was left\. .* records the changed sentence\.$/,
  )
  const left = [{}, { saved: 0, unsure: false }, { saved: 0, unsure: true }]
  expect(left.map(how => brokenOffLine({ ok: false, error: '', ...how }))).toEqual([
    '',
    expect.stringMatching(/^Your book is as it was/),
    expect.stringMatching(/^The site didn’t say/),
  ])
})

test('the brief’s line counts its beats', () => {
  const beats = (['in', 'in', 'missing'] as const).map(state => ({ text: '', chapter: 0, state }))
  expect(briefLine({ text: 'Mine.', beats, current: false })).toBe(
    'What you asked for: 3 beats · 2 in the book · 1 not found · changed since, read again to update',
  )
})

test('the words that a change touches', () => {
  const shown = wordChanges('Her eyes were dark brown; he left.', 'Her eyes were pale grey. He left.').map(runs =>
    runs.map(({ text, changed }) => (changed ? `[${text}]` : text)).join(''),
  )
  expect(shown).toEqual(['Her eyes were [dark brown; he] left.', 'Her eyes were [pale grey. He] left.'])
})

test('a read that found nothing promises no changes', () => {
  expect(wholeRead({ open: 0, notes: 0 })).toBe('The AI has read the whole book. It found nothing to change.')
  expect(wholeRead({ open: 0, notes: 2 })).toContain('The changes are ready to look at.')
})

test('a read that left chapters out does not say that it read the whole book', () => {
  const [read, unread] = [
    { noted: true, read: true },
    { noted: true, read: false },
  ]
  expect(wholeRead(undefined, [read, read])).toMatch(/^The AI has read the whole book\./)
  expect(wholeRead(undefined, [read, unread, read])).toBe(
    'The AI has finished, but 1 of 3 chapters is still unread. Let it read again.',
  )
})

test('before the AI has read anything, no chapter counts as read', () => {
  const said = (noted: boolean, read: boolean) => {
    const chapters = [
      { read: true, noted },
      { read, noted },
    ]
    return readSoFar({ chapters, counts: { waiting: 0 } } as unknown as Parameters<typeof readSoFar>[0])
  }
  expect(said(false, false)).toBe('0 of 2 chapters noted · 0 read for continuity')
  expect(said(true, true)).toBe('2 of 2 chapters noted · 2 read for continuity')
})
