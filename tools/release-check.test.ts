import { expect, test } from 'vitest'
import { builtIn } from '../app/src/local-ai/catalog/built-in.ts'
import settings from '../app/src/local-ai/settings.json'
import { listProblems, placeholders } from './release-check.ts'

test('every placeholder is found, and nothing once it is filled in', () => {
  const some = { host: 'https://hub.invalid', files: [{ sha256: '0'.repeat(63) + '5' }, 'placeholder'], good: 'a' }
  expect(placeholders(some, 's')).toEqual(['s › host', 's › files › 0 › sha256', 's › files › 1'])
  const filled = { ...some, host: 'https://hub.example', files: [{ sha256: 'f'.repeat(64) }] }
  expect(placeholders(filled, 's')).toEqual([])
})

test('a checksum is either the file’s own or a placeholder that the check names', () => {
  const left = placeholders(settings.files, 'files')
  for (const [path, { sha256 }] of Object.entries(settings.files))
    expect(/^0{56}/.test(sha256), path).toBe(left.includes(`files › ${path} › sha256`))
})

test('a list with one bad or doubled file is named', () => {
  const [first, second] = Object.keys(builtIn.files)
  const files = { ...builtIn.files, [first]: builtIn.files[second] }
  expect(listProblems('List', { ...builtIn, files })).toHaveLength(2)
  const bad = { ...builtIn.files, [first]: { ...builtIn.files[first], sha256: 'x' } }
  expect(listProblems('List', { ...builtIn, files: bad })).toEqual([expect.stringContaining('refuse')])
})
