import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { writeFileAtomic } from './atomic-file.ts'
import { ANY } from './form-version.ts'
import { jsonFile, openJson, readJson } from './json-file.ts'

const folder = mkdtempSync(join(tmpdir(), 'forms-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

let files = 0
function stored(text: string) {
  const file = join(folder, `${files++}.json`)
  writeFileSync(file, text)
  return file
}

const SENTENCE = 'This cover was saved by a newer version of Quillane Forge. Update the app to open it.'

test.each([
  ['that says nothing', '{"title":"Salt"}', 1],
  ['of today', '{"v":1}', 1],
  ['with a byte order mark', '\uFEFF{"v":1}', 1],
  ['of a form with versions of its own', '{"v":3}', 3],
  ['that names a program’s version', '{"version":"2.4.0"}', 1],
  ['of somebody else', '{"v":20261001}', ANY],
  ['that is a list', '[{"v":2}]', 1],
])('a file %s is read and written', (_, text, known) => {
  const file = stored(text)
  expect(readJson(file, null, known)).toEqual(JSON.parse(text.replace('\uFEFF', '')))
  writeFileAtomic(file, '{}', { known })
  expect(readFileSync(file, 'utf8')).toBe('{}')
})

test.each([
  ['as a cover says it', '{"title":"Salt","v":2}', 1],
  ['as an audiobook says it', '{"version":2}', 1],
  ['in a form with versions of its own', '{"v":4}', 3],
])('what a newer suite has saved is neither given out nor written over, %s', (_, text, known) => {
  // Also by whoever never read it.
  const [seen, unseen] = [stored(text), stored(text)]
  expect(readJson(seen, 'nothing', known)).toBe('nothing')
  for (const file of [seen, unseen])
    expect(() => writeFileAtomic(file, '{}', { known })).toThrow('saved by a newer version')
  expect([seen, unseen].map(file => readFileSync(file, 'utf8'))).toEqual([text, text])
  if (known === 1) expect(() => openJson(seen, 'This cover was')).toThrow(SENTENCE)
})

test('a file that a newer suite has saved since it was read here stays, and settings in it are read', () => {
  const file = stored('{"v":1}')
  const settings = jsonFile(file)
  settings.write('{"v":1,"look":"dark"}')
  writeFileSync(file, '{"v":2,"look":"light"}')
  expect(settings.read()).toMatchObject({ look: 'light' })
  expect(() => settings.write('{"v":1}')).toThrow('saved by a newer version')
  writeFileSync(file, '{"v":')
  settings.read()
  settings.write('{"v":1}')
  expect(readFileSync(`${file}.bad`, 'utf8')).toBe('{"v":')
})
