import { expect, test } from 'vitest'
import { appender } from './appender.ts'

test('after a failed write nothing more is written: a hole would spoil the whole download', async () => {
  const written: string[] = []
  const out = appender({
    appendFile: async piece => {
      if (String(piece) === 'b') throw new Error('disk full')
      written.push(String(piece))
    },
  })
  await out.add(Buffer.from('a'))
  await out.end()
  await out.add(Buffer.from('b'))
  await new Promise(setImmediate)
  await expect(out.add(Buffer.from('c'))).rejects.toThrow('disk full')
  await expect(out.end()).rejects.toThrow('disk full')
  expect(written).toEqual(['a'])
})
