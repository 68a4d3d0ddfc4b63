import { expect, test } from 'vitest'
import type { Line } from '../../book/project/records.ts'
import { itemsFor } from './shape.ts'

/** A chapter in which every line has a take of an engine. */
function chapter(...lines: [para: number, kind: Line['kind'], engine?: string][]) {
  return lines.map(
    ([para, kind, engine = 'qwen-1.7b'], n): Line => ({
      id: `l${n}`,
      refs: [{ para, seg: n }],
      voice: 'narrator',
      text: `Line ${n}.`,
      kind,
      take: 0,
      takes: [
        { n: 0, at: 0, fp: '', file: `l${n}.wav`, engine, secs: 2, m: { words: [{ w: 'Line', t1: 0.4, p: 1 }] } },
      ],
      style: {},
      notes: '',
      locked: false,
    }),
  )
}

test('each take is shaped once, and again with the take it carries on from', () => {
  const lines = chapter([0, 'narration'], [0, 'narration'], [0, 'quote'], [0, 'quote'], [1, 'narration'])
  const files = new Map(lines.map(({ id }) => [`/takes/${id}.wav`, 1]))
  const look = () =>
    itemsFor(lines, {
      dir: '/shaped',
      fileOf: line => `/takes/${line.id}.wav`,
      exists: file => files.has(file),
      mtime: file => files.get(file) ?? 0,
    })
  const first = look()
  expect(first.todo.map(({ id, prev, paraPos, paraLen }) => [id, !!prev, paraPos, paraLen])).toEqual([
    ['l0', false, 0, 4],
    ['l1', true, 1, 4],
    ['l2', false, 2, 4],
    ['l3', true, 3, 4],
    ['l4', false, 0, 1],
  ])
  expect(first.todo[1]).toEqual({
    id: 'l1',
    wav: '/takes/l1.wav',
    out: expect.stringMatching(/^\/shaped\/[\da-f]{20}\.wav$/),
    words: [{ w: 'Line', t1: 0.4 }],
    srcSecs: 2,
    text: 'Line 1.',
    paraPos: 1,
    paraLen: 4,
    prev: { out: first.todo[0].out, wav: '/takes/l0.wav' },
  })
  for (const { out } of first.todo) files.set(out, 1)
  const second = look()
  expect([second.todo, second.ready.size]).toEqual([[], 5])
  files.set('/takes/l0.wav', 2)
  expect(look().todo.map(({ id }) => id)).toEqual(['l0', 'l1'])
  files.delete('/takes/l2.wav')
  expect(look().todo.map(({ id, prev }) => [id, !!prev])).toEqual([
    ['l0', false],
    ['l1', true],
    ['l3', false],
  ])
})

test('only Qwen’s own reading is shaped', () => {
  const lines = chapter([0, 'narration', 'kokoro'], [0, 'narration', 'storyteller'], [0, 'narration', 'qwen-0.6b'])
  const { todo } = itemsFor(lines, {
    dir: '',
    fileOf: ({ id }) => id,
    exists: file => file.startsWith('l'),
    mtime: () => 1,
  })
  expect(todo.map(({ id, prev }) => [id, prev])).toEqual([['l2', { out: '', wav: 'l1' }]])
})
