// Fails while a release would ship with a placeholder in a settings.json, or with a list of models that can't be used.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { argv } from 'node:process'
import { fileURLToPath } from 'node:url'
import { builtIn } from '../app/src/local-ai/catalog/built-in.ts'
import { CATALOG_PUBLIC_KEY, validateCatalog } from '../app/src/local-ai/catalog/catalog.ts'
import { extraWriters } from '../app/src/local-ai/catalog/writers-extra.ts'

const PLACEHOLDER = /placeholder|\.invalid\b|^0{56}/

/** Where in a settings file a placeholder is left, as a path of names. */
export function placeholders(value: unknown, place: string): string[] {
  if (typeof value === 'string') return PLACEHOLDER.test(value) ? [place] : []
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, item]) => placeholders(item, `${place} › ${name}`))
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

function check() {
  const source = fileURLToPath(new URL('../app/src', import.meta.url))
  const settings = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter(name =>
    /(^|[\\/])settings\.json$/.test(name),
  )
  const problems = [
    ...settings.flatMap(name => placeholders(JSON.parse(readFileSync(join(source, name), 'utf8')), name)),
    ...listProblems('Built-in models', builtIn),
    ...listProblems('Extra writers', extraWriters),
    ...(Buffer.from(CATALOG_PUBLIC_KEY, 'base64').length === 32
      ? []
      : ['The key of the published list is not 32 bytes']),
  ]
  for (const problem of problems) console.error(problem)
  console.log(
    problems.length ? `Not ready for a release: ${problems.length} to fill in or mend.` : 'Ready for a release.',
  )
  process.exitCode = problems.length ? 1 : 0
}

if (argv[1] === fileURLToPath(import.meta.url)) check()
