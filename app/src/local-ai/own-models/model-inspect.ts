/*
 * Decides what a model file is from its extension, its size and its header. inspect picks the
 * branch by extension; each branch gets the header from its reader and runs a chain of checks in
 * which the first match decides, so their order is part of the rules. The outcome is a usable
 * writer, art model or picture reader, or a skip with a code and a sentence for the person.
 * Results are plain records that can be kept, and isClassification checks a kept one before it is
 * used again.
 */
import { type Stats, statSync } from 'node:fs'
import { basename } from 'node:path'
import { isRecord } from '../../common/values.ts'
import { splitSet, wholeSize } from '../store/split-set.ts'
import { MIB } from '../units.ts'
import { type GgufValue, readGguf } from './gguf.ts'
import { readSafetensors } from './safetensors.ts'

export { splitSet } from '../store/split-set.ts'
export { readGguf } from './gguf.ts'
export { readSafetensors } from './safetensors.ts'

/** Pickle files: loading one can run code, so none is ever opened. */
export const UNSAFE_EXTS = /\.(ckpt|pt|pth|bin|pkl)$/i

/**
 * Compared with the lower-cased architecture, so entries here and in the next two sets must be
 * lower case.
 */
const IMAGE_ARCHS = new Set(
  'flux sd1 sd3 sdxl aura ltxv hyvid wan hidream cosmos lumina2 chroma qwen_image z_image ernie_image'.split(' '),
)
const NOT_WRITERS = new Set(
  'bert nomic-bert nomic-bert-moe jina-bert-v2 jina-bert-v3 t5encoder neo-bert modern-bert wavtokenizer-dec'.split(' '),
)
const VISION_ARCHS = new Set(['clip', 'mmproj'])
/** Names that converters leave in a file and that say nothing. */
const PLACEHOLDER_NAMES = new Set(
  'hf model models base gguf llama unknown default none test output merged checkpoint'.split(' '),
)
/** Smaller writers and checkpoints are no use. */
const MIN_BYTES = 40 * MIB

/** Why a file is passed over; '' says nothing to the person. */
export const REASONS = {
  'not-gguf': 'Not a model file the app can read.',
  'gguf-version': 'Made for an older or newer version of the engine than this app has.',
  unreadable:
    'The app could not read this file. It may still be copying, or the app may not have permission to open it.',
  'not-safetensors': 'Not a model file the app can read.',
  'split-part': '',
  'split-missing': 'Part of a split model with pieces missing. Keep all the pieces in the same folder.',
  'image-part':
    'Part of an art model (it needs other pieces to draw). The app can use whole checkpoints, like SDXL, Pony, Illustrious or SD 1.5 files.',
  'not-writer': 'A search or reading model, not a writer.',
  lora: 'A LoRA (an add-on that changes a style). The app cannot use LoRAs yet: add the whole model it was made for.',
  vae: 'An image decoder (VAE), only part of an art model.',
  'text-encoder': 'A text encoder, only part of an art model.',
  'art-unknown':
    'An art model of a kind the app cannot draw with yet. Whole SDXL, Pony, Illustrious and SD 1.5 checkpoints work.',
  pickle:
    'This file type can run code when it is opened, so the app never loads it. Look for a .safetensors copy of the same model.',
  small: '',
} as const

/**
 * Follows the keys of REASONS, so a new code needs its sentence there. The readers' error codes
 * must be among them too, as they are handed straight to skip.
 */
export type SkipCode = keyof typeof REASONS
export type ArtFamily = 'sdxl' | 'sd1' | 'sd2'

export interface OwnWriter {
  kind: 'text'
  name: string
  /** Bytes, of all pieces. */
  size: number
  /**
   * Lower case; it is also the prefix of the model's own keys, as in 'llama.context_length'.
   */
  arch: string
  sizeLabel: string
  license: string
  /** Tokens; 0 when unknown. */
  contextLength: number
  /**
   * True only when the header gives more than one expert.
   */
  moe: boolean
  /** Pieces of a split set; 0 for a single file. */
  split: number
}

export interface OwnArt {
  kind: 'art'
  name: string
  size: number
  family: ArtFamily
}

/** A file that reads pictures for a writer beside it. */
export interface OwnReader {
  kind: 'vision'
  name: string
  size: number
  arch: string
}

/**
 * The optional undefined kind lets callers test info.kind on any Classification without first
 * ruling out a skip.
 */
export interface Skipped {
  kind?: undefined
  skip: SkipCode
  reason: string
}

export type Classification = OwnWriter | OwnArt | OwnReader | Skipped

/**
 * A caller can give a more exact sentence while the code stays the same, as for the SDXL refiner.
 */
const skip = (code: SkipCode, reason: string = REASONS[code]): Skipped => ({ skip: code, reason })

/** The name a file gives itself, unless it says nothing. */
export function realName(raw: unknown, otherwise: string) {
  // Names under four characters are refused as well as placeholders, so 'Hf' and ' Model ' both
  // fall through. The fallback is returned unchecked, which lets inspectGguf nest two calls:
  // general.name, then general.basename, then the file name.
  const name = typeof raw === 'string' ? raw.trim() : ''
  return name.length >= 4 && !PLACEHOLDER_NAMES.has(name.toLowerCase()) ? name : otherwise
}

/**
 * 'My_own  writer.gguf' becomes 'My own writer': runs of spaces and underscores shrink to one
 * space, and the result is cut at 80 characters.
 */
const nice = (name: string) =>
  name
    .replace(/\.(gguf|safetensors)$/i, '')
    .replace(/[\s_]+/g, ' ')
    .trim()
    .slice(0, 80)

const text = (value: GgufValue | undefined) => (typeof value === 'string' ? value : '')

/**
 * Split checks come before the header is read, so later pieces and incomplete sets cost no
 * parsing. The size check comes last, so a small file of another kind still gets its own reason.
 */
function inspectGguf(file: string, bytes: number): Classification {
  const set = splitSet(file)
  if (set && !set.first) return skip('split-part')
  // For a set this is the sum of all pieces, so three pieces of 20 MiB count as 60 and pass the
  // minimum together.
  const size = set ? wholeSize(file) : bytes
  if (size === null) return skip('split-missing')
  const read = readGguf(file)
  if (read.error) return skip(read.error)
  const { keys } = read
  const arch = text(keys.get('general.architecture')).toLowerCase()
  // For a split set the base name leaves out the piece number: 'Big_one-00001-of-00003.gguf' gives
  // 'Big one'.
  const name = realName(
    keys.get('general.name'),
    realName(keys.get('general.basename'), nice(set?.base ?? basename(file))),
  )
  // Must stay ahead of the context length and size checks, which a picture reader need not pass.
  // 'mmproj' in the file name is enough, even when the architecture is a writer's.
  if (VISION_ARCHS.has(arch) || keys.get('general.type') === 'mmproj' || /mmproj/i.test(basename(file)))
    return { kind: 'vision', name, size, arch }
  if (IMAGE_ARCHS.has(arch)) return skip('image-part')
  if (NOT_WRITERS.has(arch) || keys.has(`${arch}.pooling_type`)) return skip('not-writer')
  // Only a missing key rules a writer out. A value that is present but not a finite number still
  // passes and is stored as 0, unknown.
  const contextLength = keys.get(`${arch}.context_length`)
  if (!arch || contextLength === undefined) return skip('image-part')
  if (size < MIN_BYTES) return skip('small')
  return {
    kind: 'text',
    name,
    size,
    arch,
    sizeLabel: text(keys.get('general.size_label')),
    license: text(keys.get('general.license')),
    contextLength: typeof contextLength === 'number' && Number.isFinite(contextLength) ? contextLength : 0,
    moe: Number(keys.get(`${arch}.expert_count`)) > 1,
    split: set?.count ?? 0,
  }
}

/**
 * Case-sensitive, and tested on each tensor name: 'x.lora_up.weight' matches through the dotted
 * part, 'a.alpha' through its ending.
 */
const LORA = /^lora_|lora_unet_|\.lora_(?:up|down|A|B)\.|\.alpha$/

function inspectSafetensors(file: string, size: number): Classification {
  // Unlike the GGUF branch, size is checked first, so a small file is skipped without reading its
  // header.
  if (size < MIN_BYTES) return skip('small')
  const read = readSafetensors(file)
  if (read.error) return skip(read.error)
  const { names, meta } = read
  // One matching name is enough. This comes before the prefix checks because an add-on's tensors
  // can carry the names of the model they change, such as 'model.diffusion_model.x.lora_A.weight'.
  if (names.some(name => LORA.test(name))) return skip('lora')
  const has = (...heads: string[]) => names.some(name => heads.some(head => name.startsWith(head)))

  if (has('model.diffusion_model.')) {
    // Two numbered text encoders mark SDXL; the first without the second marks its refiner. Past
    // the check below, first therefore means both are there.
    const first = has('conditioner.embedders.0.')
    const second = has('conditioner.embedders.1.')
    if (first && !second)
      return skip(
        'art-unknown',
        'An SDXL refiner (it finishes pictures another model drew). Add a whole SDXL model instead.',
      )
    const family: ArtFamily | null = first
      ? 'sdxl'
      : has('cond_stage_model.transformer.')
        ? 'sd1'
        : has('cond_stage_model.model.')
          ? 'sd2'
          : null
    // A known family is not enough: without the image decoder the file is not a whole checkpoint
    // and falls through to the skips below. An empty or absent title gives way to the file name.
    if (family && has('first_stage_model.'))
      return { kind: 'art', name: nice(meta.get('modelspec.title') ?? '') || nice(basename(file)), size, family }
    if (has('model.diffusion_model.double_blocks'))
      return skip(
        'image-part',
        'A FLUX model on its own: it needs its text encoders and decoder too. The app’s own FLUX.2 klein downloads with all of them.',
      )
    return skip('art-unknown')
  }
  // A name that starts with 'model.' shows there is more in the file than a decoder, so it is not
  // reported as one.
  if (has('encoder.down', 'decoder.up') && !has('model.')) return skip('vae')
  return has('text_model.', 'encoder.block.', 'shared.weight') ? skip('text-encoder') : skip('art-unknown')
}

/** What one of the person's files is, from its header alone. Never throws; pickle files aren't touched. */
export function inspect(file: string, status?: Stats): Classification {
  if (UNSAFE_EXTS.test(file)) return skip('pickle')
  try {
    // A caller that already has the file's status can pass it to save a second stat.
    const found = status ?? statSync(file)
    if (!found.isFile()) return skip('unreadable')
    if (/\.gguf$/i.test(file)) return inspectGguf(file, found.size)
    if (/\.safetensors$/i.test(file)) return inspectSafetensors(file, found.size)
    return skip('not-gguf')
  } catch {
    // Covers a file that is gone or not permitted as well as a reader that throws on a damaged
    // header.
    return skip('unreadable')
  }
}

/**
 * With TEXTS, the fields that isClassification requires for each kind. A number or text field
 * added to the interfaces belongs here too, or kept records without it would still pass.
 */
const NUMBERS = { text: ['size', 'contextLength', 'split'], art: ['size'], vision: ['size'] }
const TEXTS = { text: ['name', 'arch', 'sizeLabel', 'license'], art: ['name', 'family'], vision: ['name', 'arch'] }

/** Whether a kept record is still a classification; anything else is looked at again. */
export function isClassification(info: unknown): info is Classification {
  if (!isRecord(info)) return false
  const { kind } = info
  // With no known kind, the record can only be a skip, which needs both its strings.
  if (kind !== 'text' && kind !== 'art' && kind !== 'vision')
    return typeof info.skip === 'string' && typeof info.reason === 'string'
  // Number.isFinite refuses NaN, Infinity and numbers kept as text. A record such as { kind:
  // 'text', name: 5 } fails, and the file is read anew.
  return (
    NUMBERS[kind].every(key => Number.isFinite(info[key])) && TEXTS[kind].every(key => typeof info[key] === 'string')
  )
}
