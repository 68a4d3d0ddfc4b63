// A real Local AI on a temporary folder, with the stand-in engines as child programs and stand-in models installed.
//
//   const { ai, end } = localAiForTest()
//   await ai.complete(asking('say Hello.'))     // the orders that the writer obeys: stand-ins/engines/llama-chat.mjs
//   await ai.draw({ prompt: 'hills' })
//   await end()

import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { installWriter, type Script, writerAsked, writerRuns } from '../../../stand-ins/engines/llama-server.ts'
import { type DrawingScript, drawingRuns, installDrawing } from '../../../stand-ins/engines/sd-cli.ts'
import { PAINTER, WRITER } from '../../../stand-ins/models.ts'
import { publicKey, signedList } from '../../../stand-ins/site/model-list.ts'
import { removeFolder } from '../../../test/remove-folder.ts'
import { hooks } from '../computer/guard.ts'
import type { Computer } from '../computer/hardware.ts'
import settings from '../settings.json'
import type { HttpFetch, MemoryReading } from '../types.ts'
import { GB } from '../units.ts'
import { createLocalAi, type LocalAiOptions } from './local-ai.ts'

export { PAINTER, WRITER }

/** An entry of the published list. */
export interface TestModel {
  id: string
  kind: 'text' | 'art'
  components: Readonly<Record<string, string>>
  [field: string]: unknown
}

export interface TestOptions extends Partial<LocalAiOptions> {
  /** The computer has a graphics card of 12 GB; without one, writing and drawing take turns. */
  card?: boolean
  /** Downloaded already, the first of each kind in use. Left out: `WRITER` and `PAINTER`. */
  installed?: readonly TestModel[]
  /** On the list, and there to be downloaded. */
  offered?: readonly TestModel[]
}

export const LIST_URL = 'https://site.test/catalog-v2.json'
export const CARD = 'NVIDIA GeForce RTX 4070'
const VARIANTS = ['linux-x64-vulkan', 'linux-x64-cpu']
const FILE_BYTES = 4_096

export const asking = (content: string) => ({ messages: [{ role: 'user', content }] })

export const testWriter = (id: string, more: object = {}): TestModel => ({
  ...WRITER,
  id,
  name: id,
  components: { text_model: `llm/${id}.gguf` },
  ...more,
})

export const testPainter = (id: string, more: object = {}): TestModel => ({
  ...PAINTER,
  id,
  name: id,
  components: { diffusion_model: `diffusion_models/${id}.gguf` },
  ...more,
})

export const pathOf = ({ components }: TestModel) => Object.values(components)[0]
export const modelFile = (script: object = {}) => JSON.stringify(script).padEnd(FILE_BYTES)

/** A list of these models, before it is signed. */
export function listOf(models: readonly TestModel[]) {
  const sha256 = createHash('sha256').update(modelFile()).digest('hex')
  const file = (path: string) => ({
    url: `${settings.modelHub}/ggml-org/stand-in/resolve/main/${path}`,
    size: FILE_BYTES,
    sha256,
  })
  return { files: Object.fromEntries(models.map(pathOf).map(path => [path, file(path)])), models }
}

export function put(file: string, content: string) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

/** A fetch that is answered without a network. */
export const answering =
  (answer: (url: string, signal?: AbortSignal) => Response | Promise<Response>): HttpFetch =>
  async (url, options) => {
    const response = await answer(url, options?.signal)
    const body = response.body as AsyncIterable<Uint8Array> | null
    return { ok: response.ok, status: response.status, headers: response.headers, body, text: () => response.text() }
  }

const hub = answering(url => (url.endsWith('.gguf') ? new Response(modelFile()) : new Response('', { status: 404 })))

/** A Linux PC with 32 GB and eight cores. */
export const testComputer = (cards = ''): Computer => ({
  run: async program => ({ stdout: program === 'nvidia-smi' ? cards : '', stderr: '', failure: null }),
  files: { list: () => [], read: () => '' },
  totalBytes: () => 32 * GB,
  processors: () => Array.from({ length: 8 }, () => ({ model: 'Test' })),
  release: () => '25.0.0',
  exists: () => true,
})

/** Memory is read in one way for the whole process: the Local AI made last decides it. */
export function localAiForTest({ card, installed = [WRITER, PAINTER], offered = [], ...given }: TestOptions = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'local-ai-'))
  const home = join(folder, 'local-models')
  const resourcesDir = join(folder, 'resources')
  installWriter(resourcesDir, VARIANTS)
  installDrawing(resourcesDir, VARIANTS)
  const devices = join(resourcesDir, 'llama-engine', VARIANTS[0], 'devices.txt')
  if (card) put(devices, `Vulkan0: ${CARD} (12288 MiB, 12000 MiB free)\n`)

  const { text, signature } = signedList(listOf([...installed, ...offered]))
  put(join(home, 'catalog-v2.json'), text)
  put(join(home, 'catalog-v2.json.sig'), signature)
  const script = (model: TestModel, how: Script | DrawingScript = {}) => put(join(home, pathOf(model)), modelFile(how))
  for (const model of installed) script(model)
  const firstOf = (kind: string) => installed.find(model => model.kind === kind)?.id
  const listed = Object.fromEntries(installed.map(({ id, kind }) => [id, { version: 1, at: Date.now(), kind }]))
  put(
    join(home, 'state.json'),
    JSON.stringify({ active: firstOf('art'), activeText: firstOf('text'), installed: listed }),
  )

  const memory: MemoryReading = { totalGB: 32, availableGB: 28, pressure: 'ok', freePct: null }
  const reader = () => ({ ...memory })
  hooks.reader = reader
  const logged: string[] = []
  const options: LocalAiOptions = {
    home,
    resourcesDir,
    platform: 'linux',
    arch: 'x64',
    computer: testComputer(card ? `${CARD}, 12288` : ''),
    logger: { log: (level, _source, message) => logged.push(`${level}: ${message}`) },
    fetch: hub,
    publishedList: { url: LIST_URL, publicKey },
    ...given,
  }
  const ai = createLocalAi(options)
  return {
    ai,
    folder,
    home,
    /** With these, `createLocalAi` makes the Local AI of the suite's next start. */
    options,
    /** Change it for a shortage: 2.6 GB are kept for the system, and under 1.3 GB a running engine is stopped. */
    memory,
    /** Every log line, as "level: message". */
    logged,
    /** How a model loads, writes or draws from its next start on: slowly, not at all … */
    script,
    /** What the graphics self-test finds: a listing, "crash" or "hang". */
    devices: (listing: string) => put(devices, listing),
    /** What the engines saw: every start of the writer, every chat request, every picture. */
    writerRuns: () => writerRuns(resourcesDir),
    writerAsked: () => writerAsked(resourcesDir),
    drawingRuns: () => drawingRuns(resourcesDir),
    async end() {
      await ai.shutdown()
      if (hooks.reader === reader) hooks.reader = null
      await removeFolder(folder)
    },
  }
}

export type TestLocalAi = ReturnType<typeof localAiForTest>
