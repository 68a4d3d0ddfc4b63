import { isRecord } from '../../common/values.ts'
import { modelSize } from '../catalog/catalog.ts'
import { rate, recommendBundle } from '../computer/hardware-rate.ts'
import type { ArtModel, Catalog, Fit, Hardware, Verdict } from '../types.ts'

/** A picture model as rated for the suite's own pictures. */
export interface ArtRow {
  id: string
  name: string
  family: string
  tagline: string
  rank: number
  speed: string
  sizeGB: number
  fit: Fit
  note: string
  /** It would draw on the processor. */
  onCpu: boolean
  installed: boolean
  retired: boolean
  own: boolean
  ownFile: string
  ownSource: string
  model: ArtModel
}

/** What the last computer check found; before the first one, nothing. */
export interface ArtInfo {
  hw?: Hardware | null
  overall?: Verdict | null
}

/** A computer of which nothing is known. */
export const UNKNOWN: Hardware = {
  platform: '',
  arch: '',
  ramGB: 0,
  cpu: { model: '', cores: 0 },
  gpus: [],
  accel: 'cpu',
  gpuBudgetGB: 0,
  darwinMajor: 0,
  offloadGB: 0,
  diskFreeGB: 0,
  appleSilicon: false,
  armEmulated: false,
}

/**
 * The models that covers may be drawn with: a cover's prompt is a sentence, so those that read tags are left out.
 * `keep` says which retired ones stay.
 */
export const artIn = (catalog: Catalog | null | undefined, keep?: (id: string) => boolean) =>
  (catalog?.models ?? []).filter(
    (model): model is ArtModel =>
      model.kind !== 'text' && model.promptStyle !== 'tags' && (!model.retired || keep?.(model.id) === true),
  )

/** A rating's note, which speaks of manga panels, for any picture. */
export const pictureWords = (note: string | null | undefined) =>
  (note ?? '').replace(/\ba panel\b/g, 'a picture').replace(/\bper panel\b/g, 'per picture')

/** Every picture model rated for this computer, best rank first. */
export function rateAll(
  catalog: Catalog,
  info: ArtInfo | null | undefined,
  { installed }: { installed?: (id: string) => boolean } = {},
): ArtRow[] {
  const canDraw = info?.overall?.ok === true
  const reason = info?.overall?.reasons[0]
  const row = (model: ArtModel): ArtRow => {
    const { sizeGB, fit, note, onCpu } = rate(info?.hw ?? UNKNOWN, model, modelSize(catalog, model))
    return {
      id: model.id,
      name: model.name,
      family: model.family,
      tagline: model.tagline,
      rank: model.rank || 50,
      speed: model.speed || 'medium',
      sizeGB,
      fit: canDraw ? fit : 'no',
      note: pictureWords(canDraw ? note : reason),
      onCpu,
      installed: installed?.(model.id) === true,
      retired: model.retired,
      own: model.own === true,
      ownFile: model.ownFile ?? '',
      ownSource: model.ownSource ?? '',
      model,
    }
  }
  return artIn(catalog, installed)
    .map(row)
    .sort((a, b) => a.rank - b.rank)
}

/** The picture model to suggest, or null. */
export const recommend = (rated: readonly ArtRow[], info: ArtInfo | null | undefined) =>
  recommendBundle(
    rated.filter(({ retired, own }) => !retired && !own),
    { artOk: info?.overall?.ok === true, textOk: false },
  ).art

export interface CleanRequest {
  prompt: string
  negative: string
  /** Width and height, joined by a colon. */
  aspect: string
  seed?: number
}

const ASPECT = /^\d{1,2}(?:\.\d{1,2})?:\d{1,2}(?:\.\d{1,2})?$/
const PROMPT_CHARS = 6_000
const NEGATIVE_CHARS = 1_500

const textOrDigits = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')
const oneLine = (value: unknown, length: number) => textOrDigits(value).replace(/\s+/g, ' ').trim().slice(0, length)

/** What passes of a picture request, which may come from a page: no adult setting and no reference pictures. */
export function cleanRequest(req?: unknown): CleanRequest {
  const asked = isRecord(req) ? req : {}
  const purpose = textOrDigits(asked.purpose) || 'cover'
  const aspect = textOrDigits(asked.aspect)
  const seed = textOrDigits(asked.seed).trim() ? Number(asked.seed) : Number.NaN
  return {
    prompt: oneLine(asked.prompt, PROMPT_CHARS),
    negative: oneLine(asked.negative, NEGATIVE_CHARS),
    aspect: ASPECT.test(aspect) ? aspect : purpose === 'cover' ? '2:3' : '1:1',
    ...(Number.isFinite(seed) && { seed: Math.trunc(seed) }),
  }
}
