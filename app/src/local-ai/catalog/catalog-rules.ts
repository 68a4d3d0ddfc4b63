import { clamp, isRecord } from '../../common/values.ts'
import type { UnknownRecord } from '../records.ts'
import settings from '../settings.json'
import type { ArtDefaults, Catalog, CatalogFile, ModelEntry, Slot, WriterDefaults } from '../types.ts'

/** The writing engine that this copy runs; raise it with the engine. */
export const ENGINE_BUILD = 13_000

export const WEIGHT_TYPES: readonly string[] = ['f16', 'q8_0', 'q6_K', 'q5_K', 'q4_K', 'q4_0', 'q3_K', 'q2_K']

/** Each slot with the engine's argument that loads its file. */
export const COMPONENT_FLAGS: Readonly<Record<Slot, string>> = {
  model: '--model',
  diffusion_model: '--diffusion-model',
  llm: '--llm',
  vae: '--vae',
  clip_l: '--clip_l',
  t5xxl: '--t5xxl',
  text_model: '-m',
}

/** Publishers on the model hub whose files may be offered. */
export const TRUSTED_ORGS: ReadonlySet<string> = new Set([
  'unsloth',
  'Qwen',
  'Comfy-Org',
  'cagliostrolab',
  'Tongyi-MAI',
  'black-forest-labs',
  'ggml-org',
  'stabilityai',
  'google',
  'OnomaAIResearch',
  'meta-models',
  ...settings.publishers,
])

const MAX_FILE = 80_000_000_000
const PATH = /^(checkpoints|diffusion_models|text_encoders|vae|llm)\/[A-Za-z0-9._-]{1,120}\.(gguf|safetensors)$/
const ON_HUB = /^\/([\w-][\w.-]*)\/[\w-][\w.-]*\/resolve\/[\w.-]+\/((?:[\w./-]|%20)+)(?<=\.gguf|\.safetensors)$/
const SHA256 = /^[0-9a-f]{64}$/
const ID = /^[a-z0-9][a-z0-9.-]{1,60}$/
const LICENCE_PAGE = /^https:\/\/[^\s"'<>]+$/
const SAMPLER = /^[a-z0-9_+]{2,24}$/

function trusted(url: unknown): url is string {
  if (typeof url !== 'string' || !url.startsWith(`${settings.modelHub}/`)) return false
  const [, publisher, file] = ON_HUB.exec(url.slice(settings.modelHub.length)) ?? []
  return publisher !== undefined && TRUSTED_ORGS.has(publisher) && !file.includes('..')
}

function fileEntry(path: string, value: unknown): CatalogFile | null {
  if (!PATH.test(path) || !isRecord(value)) return null
  const { url, size, sha256 } = value
  if (!trusted(url) || typeof sha256 !== 'string' || !SHA256.test(sha256)) return null
  return typeof size === 'number' && size > 0 && size <= MAX_FILE ? { url, size, sha256 } : null
}

const text = (value: unknown, length: number) => (typeof value === 'string' ? value.slice(0, length) : '')
const texts = (value: unknown, count: number, length: number) =>
  (Array.isArray(value) ? value : [])
    .filter(item => typeof item === 'string')
    .slice(0, count)
    .map(item => item.slice(0, length))

/** NaN for what is no number. Lists come from several makers of JSON: text, null and yes or no count too. */
const asNumber = (value: unknown) =>
  value === null || ['number', 'string', 'boolean'].includes(typeof value) ? Number(value) : Number.NaN

function number(value: unknown, low: number, high: number, otherwise: number) {
  const n = asNumber(value)
  return Number.isFinite(n) ? clamp(n, low, high) : otherwise
}

/** The whole number with which the value begins: "12.7" and "12 GB" read 12. */
const whole = (value: unknown, low: number, high: number, otherwise: number) =>
  clamp(typeof value === 'object' ? otherwise : Number.parseInt(String(value), 10) || otherwise, low, high)

const oneOf = <T extends string>(value: unknown, known: readonly T[], otherwise: T) =>
  known.find(item => item === value) ?? otherwise

const writerDefaults = (own: UnknownRecord): WriterDefaults => ({
  ctx: Math.round(number(own.ctx, 2048, 32_768, 8192)),
  temperature: number(own.temperature, 0, 1.5, 0.7),
})

const artDefaults = (own: UnknownRecord): ArtDefaults => ({
  steps: Math.round(number(own.steps, 1, 60, 8)),
  cfg: number(own.cfg, 0, 20, 1),
  sampler: typeof own.sampler === 'string' && SAMPLER.test(own.sampler) ? own.sampler : 'euler',
  megapixels: number(own.megapixels, 0.25, 1.5, 1),
})

function flowShift(value: unknown) {
  const n = value === null || value === '' ? Number.NaN : asNumber(value)
  return Number.isFinite(n) ? clamp(n, 0, 20) : null
}

/** The components when this copy can run the model, else null. */
function components(value: unknown, isText: boolean, files: Record<string, CatalogFile>) {
  if (!isRecord(value)) return null
  const slots = Object.keys(value)
  const known = slots.every(slot => {
    const path = value[slot]
    return Object.hasOwn(COMPONENT_FLAGS, slot) && typeof path === 'string' && Object.hasOwn(files, path)
  })
  const fits = isText
    ? slots.length === 1 && slots[0] === 'text_model'
    : !slots.includes('text_model') && (slots.includes('model') || slots.includes('diffusion_model'))
  return known && fits ? ({ ...value } as Partial<Record<Slot, string>>) : null
}

/** The entry, 'left out' when this copy can't run it, or null when it spoils the list. */
function modelEntry(value: unknown, files: Record<string, CatalogFile>): ModelEntry | 'left out' | null {
  if (!isRecord(value) || !value.name) return null
  const id = typeof value.id === 'number' ? String(value.id) : value.id
  if (typeof id !== 'string' || !ID.test(id)) return null
  const isText = value.kind === 'text'
  const minEngine = whole(value.minEngine, 0, Number.MAX_SAFE_INTEGER, 0)
  const parts = components(value.components, isText, files)
  if (!parts || minEngine > ENGINE_BUILD) return 'left out'
  const memoryGB = number(value.memoryGB, 1, 512, 8)
  const licenseUrl = text(value.licenseUrl, 300)
  const own = isRecord(value.defaults) ? value.defaults : {}
  const entry = {
    id,
    name: text(value.name, 80),
    family: text(value.family, 60),
    tagline: text(value.tagline, 200),
    description: text(value.description, 600),
    styles: texts(value.styles, 12, 40),
    uses: texts(value.uses, 12, 60),
    license: text(value.license, 80),
    licenseUrl: LICENCE_PAGE.test(licenseUrl) ? licenseUrl : '',
    negativePrompt: text(value.negativePrompt, 1800),
    components: parts,
    version: whole(value.version, 1, 100_000, 1),
    memoryGB,
    recommendedGB: number(value.recommendedGB, 1, 512, memoryGB),
    speed: text(value.speed, 40),
    quality: text(value.quality, 40),
    promptStyle: oneOf(value.promptStyle, ['tags', 'long'], 'long'),
    rank: whole(value.rank, 1, 1000, 50),
    minEngine,
    retired: value.retired === true,
    content: oneOf(value.content, ['censored', 'uncensored', ''], ''),
    moe: isText && value.moe === true,
    reasoning: isText && value.reasoning === true,
    suggest: value.suggest !== false,
    systemHint: isText ? text(value.systemHint, 120) : '',
    contentNote: text(value.contentNote, 240),
    flowShift: isText ? null : flowShift(value.flowShift),
    weightType: isText ? '' : oneOf(value.weightType, WEIGHT_TYPES, ''),
    vaeTiling: !isText && value.vaeTiling === true,
  }
  return isText
    ? { ...entry, kind: 'text', defaults: writerDefaults(own) }
    : { ...entry, kind: 'art', defaults: artDefaults(own) }
}

/**
 * Any list of models after the rules: data and never code. Null when one file or one model breaks them; a model
 * that only this copy can't run is left out alone.
 */
export function validateCatalog(list: unknown): Catalog | null {
  if (!isRecord(list) || !isRecord(list.files) || !Array.isArray(list.models)) return null
  const files: Record<string, CatalogFile> = {}
  for (const [path, value] of Object.entries(list.files)) {
    const file = fileEntry(path, value)
    if (!file) return null
    files[path] = file
  }
  const models: ModelEntry[] = []
  for (const value of list.models) {
    const entry = modelEntry(value, files)
    if (!entry) return null
    if (entry !== 'left out') models.push(entry)
  }
  return { files, models }
}
