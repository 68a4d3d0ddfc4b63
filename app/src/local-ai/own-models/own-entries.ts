import { createHash } from 'node:crypto'
import { basename, dirname, resolve } from 'node:path'
import type { ArtDefaults, ArtModel, Catalog, CatalogFile, ModelEntry, WriterModel } from '../types.ts'
import { GB, oneDecimal } from '../units.ts'
import type { ArtFamily, Classification, OwnArt, OwnWriter, Skipped } from './model-inspect.ts'

type Usable = Exclude<Classification, Skipped>

/** Where a file was found: picked by itself, or in a folder that the person chose. */
export interface Place {
  file: string
  source: 'file' | 'folder'
  dir: string
}
export type OwnItem = Place & ({ info: Usable; missing?: undefined } | { info: null; missing: true })

export interface FolderReport {
  dir: string
  available: boolean
  /** It is, holds or lies inside a folder of the suite's own downloads. */
  appFolder: boolean
  /** Files in it that are models the suite has downloaded. */
  installedCopies: number
  /** Writers and art models found in it. */
  found: number
}

/** The person's own models in the catalogue's shape. */
export interface OwnEntries {
  files: Record<string, CatalogFile>
  models: ModelEntry[]
  /** A writer's catalog path to its picture reader's. */
  vision: Record<string, string>
  /** Catalog path to where the file is. */
  paths: Map<string, string>
}

const NEGATIVE =
  'lowres, bad anatomy, bad hands, text, speech bubble, watermark, signature, error, extra digits, cropped, worst quality, low quality, jpeg artifacts, blurry'

interface ArtRow {
  label: string
  memoryGB: number
  recommendedGB: number
  defaults: ArtDefaults
}
const ART: Record<ArtFamily, ArtRow> = {
  sdxl: {
    label: 'SDXL',
    memoryGB: 9,
    recommendedGB: 11,
    defaults: { steps: 28, cfg: 5.5, sampler: 'euler_a', megapixels: 1 },
  },
  sd1: {
    label: 'SD 1.5',
    memoryGB: 2.5,
    recommendedGB: 3.5,
    defaults: { steps: 20, cfg: 7, sampler: 'euler_a', megapixels: 0.4 },
  },
  sd2: {
    label: 'SD 2',
    memoryGB: 3.5,
    recommendedGB: 5,
    defaults: { steps: 25, cfg: 7, sampler: 'euler_a', megapixels: 0.6 },
  },
}

/** The same path always gives the same id, so that choices and measured speeds stay with the file. */
export const idFor = (file: string) => `own-${createHash('sha256').update(resolve(file)).digest('hex').slice(0, 12)}`

/** What a writer of this many bytes needs. */
export function textMemory(size: number) {
  const memoryGB = oneDecimal((size / GB) * 1.05 + 1.5)
  return { memoryGB, recommendedGB: oneDecimal(memoryGB * 1.1 + 0.8) }
}

const common = (item: OwnItem) => ({
  id: idFor(item.file),
  own: true as const,
  ownFile: item.file,
  ownSource: item.source,
  ownDir: item.dir,
  family: 'Your model',
  description: '',
  quality: '',
  version: 1,
  rank: 500,
  licenseUrl: '',
  content: '' as const,
  contentNote: '',
  suggest: true,
  retired: false,
  minEngine: 0,
  reasoning: false,
  systemHint: '',
  promptStyle: 'long' as const,
  styles: [],
  flowShift: null,
  weightType: '',
  vaeTiling: false,
})

function writer(item: OwnItem, info: OwnWriter, path: string): WriterModel {
  const facts = [info.sizeLabel, info.moe ? 'mixture of experts' : '', info.arch].filter(Boolean).join(' · ')
  return {
    ...common(item),
    kind: 'text',
    name: info.name,
    tagline: `Your own writer${facts && ` (${facts})`}. Not tested by Quillane Forge: use Test to try it.`,
    license: info.license || 'Your own file',
    uses: ['Scripts', 'Dialogue'],
    moe: info.moe,
    ...textMemory(info.size),
    speed: info.moe ? 'fast' : 'medium',
    negativePrompt: '',
    components: { text_model: path },
    defaults: { ctx: Math.min(8192, info.contextLength || 8192), temperature: 0.8 },
  }
}

function artModel(item: OwnItem, info: OwnArt, path: string): ArtModel {
  const { label, memoryGB, recommendedGB, defaults } = ART[info.family] ?? ART.sdxl
  return {
    ...common(item),
    kind: 'art',
    name: info.name,
    tagline: `Your own ${label} art model. Not tested by Quillane Forge: use Test to draw a sample.`,
    license: 'Your own file',
    uses: [],
    moe: false,
    memoryGB,
    recommendedGB,
    speed: 'medium',
    negativePrompt: NEGATIVE,
    components: { model: path },
    defaults: { ...defaults },
  }
}

/** A writer's file name without its pieces' numbers and its quantisation, as its picture reader is named after it. */
const stem = (file: string) =>
  basename(file)
    .replace(/(-\d{5}-of-\d{5})?\.gguf$/i, '')
    .replace(/[-_.](i?q\d.*|(f16|bf16|f32)$)/i, '')
    .toLowerCase()

interface Folder {
  writers: number
  readers: { file: string; size: number }[]
}

function foldersOf(items: readonly OwnItem[]) {
  const folders = new Map<string, Folder>()
  for (const { file, info } of items) {
    const folder = folders.get(dirname(file)) ?? { writers: 0, readers: [] }
    if (info?.kind === 'text') folder.writers++
    if (info?.kind === 'vision') folder.readers.push({ file, size: info.size })
    folders.set(dirname(file), folder)
  }
  return folders
}

/** A reader made for another model fails to load or describes pictures wrongly: none is better than a guess. */
function readerFor(writer: string, { writers, readers }: Folder) {
  const name = stem(writer)
  const named = name.length >= 3 && readers.find(({ file }) => basename(file).toLowerCase().includes(name))
  return named || (readers.length === 1 && writers === 1 ? readers[0] : null)
}

export function entries(items: readonly OwnItem[]): OwnEntries {
  const own: OwnEntries = { files: {}, models: [], vision: {}, paths: new Map() }
  const add = (file: string, size: number) => {
    const path = `own/${idFor(file)}`
    own.files[path] = { url: '', size, sha256: '', own: true }
    own.paths.set(path, file)
    return path
  }
  const folders = foldersOf(items)
  for (const item of items) {
    const { file, info } = item
    if (info?.kind === 'art') own.models.push(artModel(item, info, add(file, info.size)))
    if (info?.kind !== 'text') continue
    const path = add(file, info.size)
    own.models.push(writer(item, info, path))
    const folder = folders.get(dirname(file))
    const reader = folder && readerFor(file, folder)
    if (reader) own.vision[path] = add(reader.file, reader.size)
  }
  return own
}

/** The one file that a writer or a whole checkpoint is. */
const mainFile = ({ kind, components }: ModelEntry) => (kind === 'text' ? components.text_model : components.model)

const key = (kind: string, file: string, size: number) => `${kind}/${size}/${basename(file).toLowerCase()}`

/** Own files that are copies of listed models take their names and settings. Changes the entries in place. */
export function adoptKnown(own: OwnEntries, catalog: Catalog) {
  const listed = new Map<string, ModelEntry>()
  for (const model of catalog.models) {
    const path = mainFile(model)
    const file = path ? catalog.files[path] : undefined
    if (!path || !file || model.own) continue
    const name = key(model.kind, path, file.size)
    if (!listed.has(name)) listed.set(name, model)
  }
  for (const model of own.models) {
    const size = own.files[mainFile(model) ?? '']?.size ?? 0
    const known = listed.get(key(model.kind, model.ownFile ?? '', size))
    if (!known) continue
    const name = known.name.split(' · ')[0]
    Object.assign(model, {
      ownKnown: known.id,
      name,
      tagline: `The same file as ${name} in the Quillane Forge list.`,
      memoryGB: known.memoryGB,
      recommendedGB: known.recommendedGB,
      moe: known.moe,
      speed: known.speed,
      uses: known.uses,
      reasoning: known.reasoning,
      systemHint: known.systemHint,
      minEngine: known.minEngine,
      promptStyle: known.promptStyle,
      negativePrompt: known.negativePrompt,
      flowShift: known.flowShift,
      weightType: known.weightType,
      vaeTiling: known.vaeTiling,
      styles: known.styles,
      defaults: { ...known.defaults },
    })
  }
  return own
}

/** Leaves out copies of models that the suite has installed itself. Changes the entries and reports in place. */
export function dropInstalled(own: OwnEntries, folders: readonly FolderReport[], isInstalled: (id: string) => boolean) {
  own.models = own.models.filter(model => {
    if (!model.ownKnown || !isInstalled(model.ownKnown)) return true
    const report = folders.find(folder => folder.dir === model.ownDir)
    if (report) {
      report.found = Math.max(0, report.found - 1)
      report.installedCopies++
    }
    return false
  })
  return own
}
