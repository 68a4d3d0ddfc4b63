import { randomInt } from 'node:crypto'
import { mkdir, mkdtemp, writeFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { engineArgs } from '../catalog/catalog.ts'
import { threads } from '../computer/guard.ts'
import { workRoot } from '../programs/engine-process.ts'
import type { ArtModel } from '../types.ts'
import { sampling, sizeFor } from './draw-args.ts'
import { refFiles } from './draw-refs.ts'
import { negativeFor, withoutOrders } from './engine-safety.ts'

export interface PictureRequest {
  prompt: string
  negative?: string
  /** Width and height, joined by a colon. */
  aspect?: string
  seed?: number
  /** Only the value `true`, from the manga studio, draws for adults. */
  adult?: unknown
  /** Reference pictures, as data addresses. */
  refs?: unknown
}

/** Where the engine works, and where the file of a catalog path lies. */
export interface ModelFiles {
  /** The `local-models` folder: the engine works in it. */
  modelsDir: string
  resolve?: (path: string) => string
}

/** The engine is given no more of a prompt. */
export const PROMPT_CHARS = 6_000
const MAX_SEED = 2 ** 31 - 1
/** Megapixels of a lighter second try. */
const LIGHT_MEGAPIXELS = 0.5
/** The prompt is nobody else's business. */
const PRIVATE = { mode: 0o600 }

/** A new folder for the files of one picture. */
export async function makeWorkFolder(modelsDir: string) {
  await mkdir(workRoot(modelsDir), { recursive: true })
  return mkdtemp(join(workRoot(modelsDir), 'draw-'))
}

/** Writes what the engine reads for one picture, and gives its arguments and the file that it will write. */
export async function layOut(
  folder: string,
  model: ArtModel,
  req: PictureRequest,
  { modelsDir, resolve, light, memory }: ModelFiles & { light: boolean; memory: readonly string[] },
) {
  const pathOf = resolve ?? ((path: string) => join(modelsDir, ...path.split('/')))
  // On Windows, folder names outside the system's code page break absolute paths.
  const named = (path: string) => relative(modelsDir, path)
  const [prompt, negative, file] = ['prompt.txt', 'negative.txt', 'picture.png'].map(name => join(folder, name))
  const read = (text: string) => withoutOrders(text, model.promptStyle === 'tags')
  await writeFile(prompt!, read(req.prompt).slice(0, PROMPT_CHARS), PRIVATE)
  await writeFile(negative!, read(negativeFor(model, req)), PRIVATE)
  const refs = await refFiles(model, req.refs, folder)

  const megapixels = model.defaults.megapixels || 1
  const size = sizeFor(req.aspect, light ? Math.min(LIGHT_MEGAPIXELS, megapixels) : megapixels)
  const { steps, cfg, sampler } = sampling(model)
  const seed = Number.isFinite(req.seed) ? Math.trunc(req.seed!) : randomInt(MAX_SEED)
  const args = [
    ...engineArgs(modelsDir, model, path => named(pathOf(path))),
    ...['--prompt-file', named(prompt!), '--negative-prompt-file', named(negative!)],
    // With any folder here, a tag in the prompt makes the engine open whatever file it names.
    ...['--lora-model-dir', ''],
    ...['--width', String(size.width), '--height', String(size.height), '--seed', String(seed)],
    ...['--steps', String(steps), '--cfg-scale', String(cfg), '--sampling-method', sampler],
    // Or the file tells every reader of the book what was asked for.
    ...['--output', named(file!), '--disable-image-metadata', '--threads', String(threads())],
    ...memory,
    ...refs.flatMap(ref => ['--ref-image', named(ref)]),
  ]
  return { args, file: file!, size, steps }
}
