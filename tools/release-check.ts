// Fails while a release would ship with a placeholder in its settings, a list of models that can't be used, a writing
// engine that is too old, or without the clips by which voices are heard before a download.
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { argv } from 'node:process'
import { fileURLToPath } from 'node:url'
import { clipFile, demoClips, voiceClip } from '../app/src/audio/host/clips.ts'
import { LOCAL } from '../app/src/audio/voice/catalog.ts'
import { EDGE, KOKORO } from '../app/src/audio/voice/library.ts'
import { builtIn } from '../app/src/local-ai/catalog/built-in.ts'
import { validateCatalog } from '../app/src/local-ai/catalog/catalog.ts'
import { extraWriters } from '../app/src/local-ai/catalog/writers-extra.ts'
import { findEngines, type Machine, probe, WRITING } from '../app/src/local-ai/programs/engine-builds.ts'
import localAi from '../app/src/local-ai/settings.json'
import { olderEngine } from '../app/src/local-ai/writing/text-check.ts'
import { COMPANY_SITE, MANGA_SITE, OLD_SITE, SITE } from '../app/src/main/core/config.ts'

const PLACEHOLDER = /placeholder|\.(?:invalid|example)(?:\/|$)|^0{56}/

/** Where in a settings file a placeholder is left, as a path of names. A model file is named once. */
export function placeholders(value: unknown, place: string): string[] {
  if (typeof value === 'string') return PLACEHOLDER.test(value) ? [place] : []
  if (typeof value !== 'object' || value === null) return []
  const found = Object.entries(value).flatMap(([name, item]) => placeholders(item, `${place} › ${name}`))
  return 'sha256' in value && found.length ? [place] : found
}

/** What is wrong with the addresses and checksums of a list of models. */
export function listProblems(name: string, list: { files: Record<string, { url: string; sha256?: string }> }) {
  const files = Object.values(list.files)
  const distinct = (values: unknown[]) => new Set(values).size === files.length
  return [
    validateCatalog(list) ? '' : `${name}: the rules refuse the list, so none of its models would be offered`,
    distinct(files.map(file => file.url)) ? '' : `${name}: two files have the same address`,
    distinct(files.map(file => file.sha256)) ? '' : `${name}: two files have the same checksum`,
  ].filter(Boolean)
}

/** Where a publisher may put another file in a known one's place, which the suite would then refuse. */
export function movingAddresses(files: Record<string, { address: string; sha256: string }>) {
  const moving = Object.values(files).filter(
    ({ address, sha256 }) => !PLACEHOLDER.test(sha256) && !/\/resolve\/[0-9a-f]{40}\//.test(address),
  )
  return moving.length
    ? [`${moving.length} addresses of model files follow their publisher’s branch: name a commit in each`]
    : []
}

/** The builds of the writing engine for this computer that are older than the suite needs. */
export async function olderEngines(machine?: Machine) {
  const builds = findEngines(WRITING, machine)
  const told = builds.map(async build => olderEngine(build.variant, (await probe(WRITING, build)).detail))
  return (await Promise.all(told)).filter(Boolean)
}

/** One line for each folder of the resources that lacks clips. */
export function missingClips(resources: string) {
  const folders = [
    LOCAL.flatMap(({ id }) => demoClips(id)),
    KOKORO.map(({ name }) => voiceClip('kokoro', name)),
    EDGE.map(({ name }) => voiceClip('edge', name)),
  ]
  return folders.flatMap(paths => {
    const missing = paths.filter(path => !clipFile(resources, path)).map(path => posix.basename(path))
    return missing.length ? `resources/${posix.dirname(paths[0])} lacks ${missing.join(', ')}` : []
  })
}

function keyProblems(key: string) {
  const isFine = PLACEHOLDER.test(key) || Buffer.from(key, 'base64').length === 32
  return isFine ? [] : ['The key of the published list is not 32 bytes']
}

async function check() {
  const source = fileURLToPath(new URL('../app/src', import.meta.url))
  const settings = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter(name =>
    /(^|[\\/])settings\.json$/.test(name),
  )
  const problems = [
    ...placeholders({ SITE, OLD_SITE, MANGA_SITE, COMPANY_SITE }, 'common/makers-sites.ts'),
    ...settings.flatMap(name => placeholders(JSON.parse(readFileSync(join(source, name), 'utf8')), name)),
    ...listProblems('Built-in models', builtIn),
    ...listProblems('Extra writers', extraWriters),
    ...movingAddresses(localAi.files),
    ...keyProblems(localAi.catalogPublicKey),
    ...(await olderEngines()),
    ...missingClips(join(source, '../resources')),
  ]
  for (const problem of problems) console.error(problem)
  console.log(
    problems.length ? `Not ready for a release: ${problems.length} to fill in or mend.` : 'Ready for a release.',
  )
  process.exitCode = problems.length ? 1 : 0
}

if (argv[1] === fileURLToPath(import.meta.url)) await check()
