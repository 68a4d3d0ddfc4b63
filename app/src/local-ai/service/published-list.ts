// The maker's signed list of models: fetched, kept beside the models, and trusted for new models and retired marks only.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { ANY } from '../../common/files/form-version.ts'
import { parseJson } from '../../common/files/json.ts'
import { textUpTo } from '../../common/text-up-to.ts'
import { CATALOG_PUBLIC_KEY, CATALOG_URL, filesFor, validateCatalog, verifyCatalog } from '../catalog/catalog.ts'
import { seenAt } from '../store/models-folder.ts'
import type { Catalog } from '../types.ts'
import { type ListSource, log, type State } from './service-parts.ts'

export const LIST_FRESH_MS = 6 * 60 * 60_000
const MAX_CHARS = 2_000_000
const MAX_SIGNATURE_CHARS = 1_000
const FETCH_MS = 60_000

const listFile = (ai: State) => join(ai.home, 'catalog-v2.json')
const signatureFile = (ai: State) => `${listFile(ai)}.sig`
const sourceOf = (ai: State): ListSource => ai.publishedList ?? { url: CATALOG_URL, publicKey: CATALOG_PUBLIC_KEY }

function textIn(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

const trusted = (ai: State, text: string, signature: string) =>
  verifyCatalog(text, signature, sourceOf(ai).publicKey) ? validateCatalog(parseJson(text)) : null

export function withOnline(ai: State, base: Catalog): Catalog {
  const online = trusted(ai, textIn(listFile(ai)), textIn(signatureFile(ai)))
  if (!online) return base
  const retired = new Set(online.models.filter(model => model.retired).map(({ id }) => id))
  const models = base.models.map(model => (retired.has(model.id) ? { ...model, retired: true } : model))
  const files = { ...base.files }
  const listed = new Set(models.map(({ id }) => id))
  for (const model of online.models) {
    if (listed.has(model.id)) continue
    listed.add(model.id)
    models.push(model)
    for (const { path, ...file } of filesFor(online, model)) files[path] ??= file
  }
  return { ...base, files, models }
}

function isFresh(ai: State) {
  const age = Date.now() - (seenAt(listFile(ai))?.mtimeMs ?? 0)
  // Dated far ahead, it would stay for as long as the clock was once wrong.
  return Math.abs(age) < LIST_FRESH_MS
}

/** Fetches the list and keeps it when it is the maker's; answers whether it differs from the one kept before. */
export async function fetchList(ai: State, force: boolean) {
  const { fetch } = ai
  if (ai.storeBuild || !fetch || (!force && isFresh(ai))) return false
  const { url } = sourceOf(ai)
  const options = { cache: 'no-store', signal: AbortSignal.timeout(FETCH_MS) } as const
  const list = await fetch(url, { ...options, headers: { Accept: 'application/json' } })
  const text = list.ok ? await textUpTo(list, MAX_CHARS) : null
  if (text === null) return false
  const signed = await fetch(`${url}.sig`, options)
  const signature = ((signed.ok && (await textUpTo(signed, MAX_SIGNATURE_CHARS))) || '').trim()
  if (!trusted(ai, text, signature)) {
    log(ai, 'warn', 'The published model list is not signed correctly; it was ignored.')
    return false
  }
  // A pair that a crash tore apart was not in force, even when its list is this one.
  const same = textIn(listFile(ai)) === text && verifyCatalog(text, textIn(signatureFile(ai)), sourceOf(ai).publicKey)
  writeFileAtomic(listFile(ai), text, { known: ANY })
  writeFileAtomic(signatureFile(ai), `${signature}\n`)
  return !same
}
