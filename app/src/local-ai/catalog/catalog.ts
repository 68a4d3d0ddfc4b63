import { createPublicKey, verify } from 'node:crypto'
import { join } from 'node:path'
import { LIST_KEY, STUDIO_SITE } from '../addresses.ts'
import type { Catalog, Downloadable, FileRecord, ModelEntry, Slot } from '../types.ts'
import { builtIn } from './built-in.ts'
import { COMPONENT_FLAGS, validateCatalog, WEIGHT_TYPES } from './catalog-rules.ts'

export { COMPONENT_FLAGS, ENGINE_BUILD, TRUSTED_ORGS, validateCatalog, WEIGHT_TYPES } from './catalog-rules.ts'

/** A writer's file and the file that reads pictures for it. */
export const VISION_FOR: ReadonlyMap<string, string> = new Map([
  ['llm/gemma-4-E4B_q4_0-it.gguf', 'llm/gemma-4-E4B-it-mmproj.gguf'],
  ['llm/gemma-4-12b-it-qat-q4_0.gguf', 'llm/mmproj-gemma-4-12b-it-qat-q4_0.gguf'],
  ['llm/gemma-4-26B_q4_0-it.gguf', 'llm/gemma-4-26B-it-mmproj.gguf'],
  ['llm/gemma-4-31B_q4_0-it.gguf', 'llm/gemma-4-31B-it-mmproj.gguf'],
  ['llm/Qwen3.5-9B-Q4_K_M.gguf', 'llm/Qwen3.5-9B-mmproj-F16.gguf'],
  ['llm/Qwen3.5-4B-Q4_K_M.gguf', 'llm/Qwen3.5-4B-mmproj-F16.gguf'],
  ['llm/Qwen3.5-2B-Q4_K_M.gguf', 'llm/Qwen3.5-2B-mmproj-F16.gguf'],
  ['llm/Qwen4-35B-A3B-IQ4_XS.gguf', 'llm/mmproj-Qwen4-35B-A3B-f16.gguf'],
  ['llm/Muse-Glimmer-30B-UD-Q3_K_XL.gguf', 'llm/mmproj-Muse-Glimmer-30B-Q4_K_M.gguf'],
  ['llm/Muse-Glimmer-30B-KQuant-17GB-Q4_K_M.gguf', 'llm/mmproj-Muse-Glimmer-30B-Q4_K_M.gguf'],
  ['llm/Muse-Glimmer-30B-Q8_0.gguf', 'llm/mmproj-Muse-Glimmer-30B-Q4_K_M.gguf'],
  ['llm/thistle_Muse-Glimmer-30B-heretic-Q4_K_M.gguf', 'llm/mmproj-Muse-Glimmer-30B-Q4_K_M.gguf'],
])

/** Diffusion files of the picture models that draw from reference pictures. */
export const REF_IMAGE_MODELS: ReadonlySet<string> = new Set([
  'diffusion_models/flux-2-klein-4b-Q8_0.gguf',
  'diffusion_models/flux-2-klein-4b-Q4_0.gguf',
])

export const CATALOG_URL = `${STUDIO_SITE}/assets/local-models/catalog-v2.json`
export const CATALOG_SIG_URL = `${CATALOG_URL}.sig`
export const CATALOG_PUBLIC_KEY = LIST_KEY

/** What the suite offers with no network at all. */
export const BUNDLED: Catalog = validateCatalog(builtIn) ?? { files: {}, models: [] }

/** A newer entry of a listed model, with what it leaves unsaid taken from the one it replaces. */
const renewed = (model: ModelEntry, base: ModelEntry): ModelEntry => ({
  ...model,
  content: model.content || base.content,
  contentNote: model.contentNote || base.contentNote,
  systemHint: model.systemHint || base.systemHint,
  moe: model.moe || base.moe,
  reasoning: model.reasoning || base.reasoning,
  suggest: base.suggest && model.suggest,
})

/** Joins a checked list onto another, which stays in charge of its own files and models. */
export function mergeCatalogs(base: Catalog, extra?: Catalog | null, options: { knownOnly?: boolean } = {}): Catalog {
  if (!extra) return base
  const files = { ...extra.files, ...base.files }
  for (const [path, file] of Object.entries(extra.files)) if (file.url === files[path].url) files[path] = file
  const models = [...base.models]
  for (const model of extra.models) {
    const at = models.findIndex(({ id }) => id === model.id)
    if (at < 0 && !options.knownOnly) models.push(model)
    if (at >= 0 && model.version > models[at].version) models[at] = renewed(model, models[at])
  }
  return { files, models }
}

/** What stands before the 32 bytes of a bare Ed25519 key in the form that the runtime reads. */
const KEY_HEAD = Buffer.from('302a300506032b6570032100', 'hex')

/** Whether `signature` (base64) is the maker's, over exactly this text. */
export function verifyCatalog(text: string, signature: string, publicKey = CATALOG_PUBLIC_KEY) {
  try {
    const key = Buffer.from(publicKey, 'base64')
    const sig = Buffer.from(signature.trim(), 'base64')
    if (key.length !== 32 || sig.length !== 64) return false
    const spki = createPublicKey({ key: Buffer.concat([KEY_HEAD, key]), format: 'der', type: 'spki' })
    return verify(null, Buffer.from(text, 'utf8'), spki, sig)
  } catch {
    return false
  }
}

type WithParts = Pick<Downloadable, 'components'>

const fileAt = (catalog: Catalog, path: string | undefined): FileRecord[] =>
  path !== undefined && Object.hasOwn(catalog.files, path) ? [{ path, ...catalog.files[path] }] : []

/** The model's files, each once, in the order of its slots. */
export const filesFor = (catalog: Catalog, model: WithParts) =>
  [...new Set(Object.values(model.components))].flatMap(path => fileAt(catalog, path))

/** Bytes to download; without the picture reader. */
export const modelSize = (catalog: Catalog, model: WithParts) =>
  filesFor(catalog, model).reduce((sum, file) => sum + file.size, 0)

/** The file that reads pictures for a writer. */
export function visionFor(catalog: Catalog, model: WithParts): FileRecord | null {
  const writer = model.components.text_model
  if (!writer) return null
  const own = catalog.vision && Object.hasOwn(catalog.vision, writer) ? catalog.vision[writer] : undefined
  return fileAt(catalog, own ?? VISION_FOR.get(writer))[0] ?? null
}

/** A writer's picture reader as a download of its own. */
export function visionPart(catalog: Catalog, writer: Pick<ModelEntry, 'id' | 'components'>): Downloadable | null {
  const file = visionFor(catalog, writer)
  return file && { id: `${writer.id}:vision`, kind: 'vision', version: 1, components: { vision: file.path } }
}

/** What a download's id stands for: a listed model, or a writer's picture reader. */
export function downloadableOf(catalog: Catalog, id: string): Downloadable | null {
  const [owner, part] = id.split(':')
  const model = catalog.models.find(model => model.id === owner && !model.own)
  return (part ? model && visionPart(catalog, model) : model) ?? null
}

export const takesRefImages = (model: WithParts) => REF_IMAGE_MODELS.has(model.components.diffusion_model ?? '')

/** The drawing engine's arguments for a model; `resolve` says where a catalog path really is. */
export function engineArgs(
  modelsDir: string,
  model: Pick<ModelEntry, 'components' | 'flowShift' | 'weightType' | 'vaeTiling'>,
  resolve = (path: string) => join(modelsDir, ...path.split('/')),
) {
  const args = Object.entries(model.components).flatMap(([slot, path]) => [
    COMPONENT_FLAGS[slot as Slot],
    resolve(path),
  ])
  if (Number.isFinite(model.flowShift)) args.push('--flow-shift', String(model.flowShift))
  if (WEIGHT_TYPES.includes(model.weightType)) args.push('--type', model.weightType)
  if (model.vaeTiling) args.push('--vae-tiling')
  return args
}

/** The list of the Mac App Store build: no writer made to be uncensored, no content labels. */
export const forStore = (catalog: Catalog): Catalog => ({
  ...catalog,
  models: catalog.models
    .filter(model => model.kind !== 'text' || model.content !== 'uncensored')
    .map(model => ({ ...model, content: '', contentNote: '' })),
})
