import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import voices from '../app/src/audio/voice/settings.json'
import { builtIn } from '../app/src/local-ai/catalog/built-in.ts'
import settings from '../app/src/local-ai/settings.json'
import { writerFolder } from '../app/stand-ins/engines/llama-server.ts'
import { listProblems, missingClips, movingAddresses, olderEngines, placeholders } from './release-check.ts'

test('every placeholder is found, and nothing once it is filled in', () => {
  const some = { host: 'https://hub.invalid', files: [{ sha256: '0'.repeat(63) + '5' }, 'placeholder'], good: 'a' }
  expect(placeholders(some, 's')).toEqual(['s › host', 's › files › 0', 's › files › 1'])
  const filled = { ...some, host: 'https://example.org', files: [{ sha256: 'f'.repeat(64) }] }
  expect(placeholders(filled, 's')).toEqual([])
})

test('a checksum is either the file’s own or a placeholder that the check names', () => {
  const left = placeholders(settings.files, 'files')
  for (const [path, { sha256 }] of Object.entries(settings.files))
    expect(/^0{56}/.test(sha256), path).toBe(left.includes(`files › ${path}`))
})

test('beside model files only the maker’s own settings are left', () => {
  const { files: _, ...others } = settings
  expect(placeholders({ ...others, voices }, '')).toEqual(
    ['studioSite', 'companySite', 'writingSiteDownload', 'catalogPublicKey'].map(name => ` › ${name}`),
  )
})

test('an address that names no commit is counted, once its file is known', () => {
  const at = (state: string, sha256: string) => ({ address: `a/b/resolve/${state}/c.gguf`, sha256 })
  const fixed = at('a1'.repeat(20), 'f'.repeat(64))
  expect(movingAddresses({ fixed, open: at('main', `${'0'.repeat(63)}5`) })).toEqual([])
  expect(movingAddresses({ fixed, moving: at('main', 'f'.repeat(64)) })).toEqual([expect.stringMatching(/^1 /)])
})

test('a writing engine that is too old is named', async () => {
  const { resourcesDir, remove } = writerFolder()
  onTestFinished(remove)
  writeFileSync(join(resourcesDir, 'llama-engine/linux-x64-cpu/llama-server'), '#!/bin/sh\necho "version: 7000 (abc)"')
  expect(await olderEngines({ platform: 'linux', arch: 'x64', resourcesDir })).toEqual([
    expect.stringContaining('(linux-x64-cpu) is build 7000'),
  ])
})

test('the clips that are missing are named as the suite looks for them', () => {
  const resources = mkdtempSync(join(tmpdir(), 'resources-'))
  onTestFinished(() => rmSync(resources, { recursive: true }))
  const lacking = missingClips(resources).map(line => line.replace('resources/', '').split(/ lacks |, /))
  expect(lacking.map(([folder]) => folder)).toEqual(['samples', 'samples/voices/kokoro', 'samples/voices/edge'])
  for (const [folder, ...clips] of lacking) {
    mkdirSync(join(resources, folder), { recursive: true })
    for (const clip of clips) if (clip !== 'bf_emma.m4a') writeFileSync(join(resources, folder, clip), '')
  }
  expect(missingClips(resources)).toEqual(['resources/samples/voices/kokoro lacks bf_emma.m4a'])
})

test('a list with one bad or doubled file is named', () => {
  const [first, second] = Object.keys(builtIn.files)
  const files = { ...builtIn.files, [first]: builtIn.files[second] }
  expect(listProblems('List', { ...builtIn, files })).toHaveLength(2)
  const bad = { ...builtIn.files, [first]: { ...builtIn.files[first], sha256: 'x' } }
  expect(listProblems('List', { ...builtIn, files: bad })).toEqual([expect.stringContaining('refuse')])
})
