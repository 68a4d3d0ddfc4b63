import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clean } from '../../../main/publish/records/clean.ts'
import { patched } from '../../../main/publish/records/patch.ts'
import type { RecordPatch } from '../../pub/desk.ts'
import { GONE, saving } from './saving.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/** Each save waits until the test answers it. */
function desk() {
  let stored = clean({ title: 'Salt', stores: { 'kobo-ebook': { on: true } } }, 'rabcdef')
  const sent: { patch: RecordPatch; answer(error?: string): Promise<unknown> }[] = []
  const failures: string[] = []
  const save = (patch: RecordPatch) =>
    new Promise<{ ok: true; rec: typeof stored } | { ok: false; error: string }>(resolve => {
      function answer(error?: string) {
        if (!error) stored = clean(patched(stored, patch), stored.id)
        resolve(error ? { ok: false, error } : { ok: true, rec: stored })
        return vi.advanceTimersByTimeAsync(0)
      }
      sent.push({ patch, answer })
    })
  const record = saving(stored, { save, onSaved() {}, onFailed: sentence => failures.push(sentence) })
  return { ...record, sent, failures, stored: () => stored }
}

test('changes close together go in one save, and what is typed during a save outlives its answer', async () => {
  const { set, rec, sent } = desk()
  set({ price: { ebook: 3 } })
  await vi.advanceTimersByTimeAsync(300)
  set({ price: { print: 9 }, stores: { 'kobo-ebook': null } })
  expect(rec().stores).toEqual({})
  await vi.advanceTimersByTimeAsync(699)
  expect(sent).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(sent[0].patch).toEqual({ price: { ebook: 3, print: 9 }, stores: { 'kobo-ebook': null } })

  set({ blurb: 'Later' }, true)
  expect(sent).toHaveLength(1)
  await sent[0].answer()
  expect(rec()).toMatchObject({ blurb: 'Later', price: { ebook: 3, print: 9 } })
  expect(sent[1].patch).toEqual({ blurb: 'Later' })
})

test('a failed save goes with the next one, under what was changed since; not to a title that is gone', async () => {
  const { set, flush, sent, failures, stored } = desk()
  set({ blurb: 'Long work', title: 'One' }, true)
  set({ title: 'Two' })
  await sent[0].answer('The disk is full.')
  expect([failures, sent.length]).toEqual([['The disk is full.'], 1])
  flush()
  await sent[1].answer()
  expect(stored()).toMatchObject({ blurb: 'Long work', title: 'Two' })

  set({ title: 'Three' }, true)
  await sent[2].answer(GONE)
  await flush()
  expect(sent).toHaveLength(3)
})

test('a page that closes sends what waits without waiting for the save before', () => {
  const { set, sendNow, sent } = desk()
  set({ title: 'One' }, true)
  set({ blurb: 'Last words' })
  sendNow()
  expect(sent.map(({ patch }) => patch)).toEqual([{ title: 'One' }, { blurb: 'Last words' }])
})

test('a record that another request answers during a save does not undo that save on screen', () => {
  const { set, take, rec, stored } = desk()
  set({ keywords: ['salt'] }, true)
  take(stored())
  expect(rec().keywords).toEqual(['salt'])
})
