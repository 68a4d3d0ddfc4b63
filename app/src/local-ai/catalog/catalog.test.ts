import { generateKeyPairSync, sign } from 'node:crypto'
import { expect, test } from 'vitest'
import type { Catalog, ModelEntry } from '../types.ts'
import {
  BUNDLED,
  engineArgs,
  filesFor,
  forStore,
  mergeCatalogs,
  modelSize,
  REF_IMAGE_MODELS,
  takesRefImages,
  VISION_FOR,
  validateCatalog,
  verifyCatalog,
  visionFor,
} from './catalog.ts'
import { extraWriters } from './writers-extra.ts'

const find = (catalog: Catalog, id: string) => catalog.models.find(model => model.id === id)!

const ALL = mergeCatalogs(BUNDLED, validateCatalog(extraWriters))

test('every model of both lists is whole, and what it links to is there', () => {
  expect(validateCatalog(extraWriters)?.models.length).toBe(extraWriters.models.length)
  for (const model of ALL.models) {
    expect(modelSize(ALL, model), model.id).toBeGreaterThan(0)
    expect([model.contentNote, model.licenseUrl, model.tagline].every(Boolean), model.id).toBe(true)
  }
  const linked = [...VISION_FOR.keys(), ...VISION_FOR.values(), ...REF_IMAGE_MODELS]
  expect(linked.filter(path => !BUNDLED.files[path])).toEqual([])
  const isLeftOut = ({ kind, content }: ModelEntry) => kind === 'text' && content === 'uncensored'
  expect(forStore(ALL).models.map(({ id }) => id)).toEqual(
    ALL.models.filter(model => !isLeftOut(model)).map(({ id }) => id),
  )
})

test('no model is offered whose file has no address yet', () => {
  const whole = (model: ModelEntry) => filesFor(ALL, model).every(({ url }) => !url.includes('placeholder'))
  expect(ALL.models.filter(model => !whole(model) && !model.retired)).toEqual([])
})

const HUB = 'https://huggingface.co'
const file = (changes: object = {}) => ({
  url: `${HUB}/Qwen/a-model/resolve/main/a%20file.gguf`,
  size: 10,
  sha256: 'a'.repeat(64),
  ...changes,
})
const writer = (changes: object = {}) => ({
  id: 'a-writer',
  kind: 'text',
  name: 'A writer',
  components: { text_model: 'llm/a.gguf' },
  ...changes,
})
const list = (models: unknown[], files: object = { 'llm/a.gguf': file(), 'vae/b.gguf': file() }) =>
  validateCatalog({ files, models })

test.each<[string, string, object]>([
  ['a publisher that is not trusted', 'llm/b.gguf', { url: `${HUB}/nobody/a/resolve/main/a.gguf` }],
  ['another host', 'llm/b.gguf', { url: 'https://example.com/Qwen/a/resolve/main/a.gguf' }],
  ['a host that begins alike', 'llm/b.gguf', { url: `${HUB}.example.com/Qwen/a/resolve/main/a.gguf` }],
  ['a way out of the repository', 'llm/b.gguf', { url: `${HUB}/Qwen/a/resolve/main/../../x.gguf` }],
  ['a query', 'llm/b.gguf', { url: `${HUB}/Qwen/a/resolve/main/a.gguf?x=.gguf` }],
  ['an upper-case checksum', 'llm/b.gguf', { sha256: 'A'.repeat(64) }],
  ['no size', 'llm/b.gguf', { size: 0 }],
  ['a size above the bound', 'llm/b.gguf', { size: 80_000_000_001 }],
  ['a path out of the folder', 'llm/../b.gguf', {}],
  ['another folder', 'bin/b.gguf', {}],
  ['a line break after the path', 'llm/b.gguf\n', {}],
])('one unused file with %s refuses the whole list', (_, path, changes) => {
  expect(list([writer()], { 'llm/a.gguf': file(), 'llm/b.gguf': file({ size: 80_000_000_000 }) })).not.toBeNull()
  expect(list([writer()], { 'llm/a.gguf': file(), [path]: file(changes) })).toBeNull()
})

test('a model with a bad key refuses the list, one that this copy cannot run is left out', () => {
  const bad = [{ id: 'a' }, { id: 'A-writer' }, { id: undefined }, { id: { toString: 1 } }, { name: '' }, { name: 0 }]
  for (const changes of bad) expect(list([writer(), writer(changes)])).toBeNull()
  expect(list([null])).toBeNull()
  const out = [
    { minEngine: 13_001 },
    { components: { text_model: 'llm/a.gguf', vae: 'vae/b.gguf' } },
    { components: { text_model: 'llm/missing.gguf' } },
    { components: { text_model: 'constructor' } },
    { components: undefined },
    { kind: 'art' },
    { kind: 'art', components: { llm: 'llm/a.gguf', vae: 'vae/b.gguf' } },
    { components: { run: 'llm/a.gguf' } },
  ]
  expect(list([...out.map(writer), writer({ minEngine: 13_000 })])?.models).toHaveLength(1)
})

test('every field is read by its rule and everything else dropped', () => {
  const odd = {
    rank: 0,
    version: 250_000,
    memoryGB: ' 12.5 ',
    licenseUrl: 'http://example.com',
    defaults: { ctx: 3000.5, temperature: null },
    flowShift: 3,
    weightType: 'q8_0',
    vaeTiling: true,
    uses: ['Scripts', 5, 'x'.repeat(100)],
    command: 'rm',
  }
  const [text, art] = list([
    writer(odd),
    writer({
      ...odd,
      id: 'art',
      kind: 'art',
      components: { model: 'llm/a.gguf' },
      rank: -5,
      version: '12.7 GB',
      moe: true,
      reasoning: true,
      systemHint: 'Hi',
      flowShift: '',
      defaults: { steps: true, sampler: 'rm -rf', megapixels: {} },
    }),
  ])!.models
  expect(text).toMatchObject({
    rank: 50,
    version: 100_000,
    memoryGB: 12.5,
    recommendedGB: 12.5,
    licenseUrl: '',
    defaults: { ctx: 3001, temperature: 0 },
    flowShift: null,
    weightType: '',
    vaeTiling: false,
    uses: ['Scripts', 'x'.repeat(60)],
  })
  expect(text).not.toHaveProperty('command')
  expect(art).toMatchObject({
    rank: 1,
    version: 12,
    moe: false,
    reasoning: false,
    systemHint: '',
    flowShift: null,
    weightType: 'q8_0',
    defaults: { steps: 1, cfg: 1, sampler: 'euler', megapixels: 1 },
  })
})

test('joining lists: a higher version replaces in place and keeps what it does not say', () => {
  const base = list([writer({ content: 'uncensored', suggest: false }), writer({ id: 'second' })])!
  const other = {
    'llm/a.gguf': file({ url: `${HUB}/google/b/resolve/main/b.gguf`, size: 99 }),
    'vae/b.gguf': file({ size: 11 }),
  }
  const extra = list(
    [writer({ id: 'third' }), writer({ version: 2, name: 'New' }), writer({ id: 'second', name: 'No' })],
    other,
  )!
  const merged = mergeCatalogs(base, extra)
  expect(merged.models.map(model => model.name)).toEqual(['New', 'A writer', 'A writer'])
  expect(merged.models[0]).toMatchObject({ content: 'uncensored', suggest: false })
  expect([merged.files['llm/a.gguf'].size, merged.files['vae/b.gguf'].size]).toEqual([10, 11])
  expect(mergeCatalogs(base, extra, { knownOnly: true }).models).toHaveLength(2)
})

test('a published list counts only with the maker’s signature over exactly its text', () => {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  const key = publicKey.export({ format: 'der', type: 'spki' }).subarray(-32)
  const text = '{"files":{},"models":[]} é'
  const signature = sign(null, Buffer.from(text), privateKey)
  const base64 = signature.toString('base64')
  const check = (...args: Parameters<typeof verifyCatalog>) => verifyCatalog(...args)
  expect(check(text, `${base64}\n`, key.toString('base64'))).toBe(true)
  expect(check(`${text} `, base64, key.toString('base64'))).toBe(false)
  expect(check(text, signature.subarray(1).toString('base64'), key.toString('base64'))).toBe(false)
  expect(check(text, base64, key.subarray(1).toString('base64'))).toBe(false)
  // The key of a copy without the maker's own lets nothing through.
  expect(check(text, base64)).toBe(false)
})

test('a model’s files, arguments and picture reader', () => {
  expect(modelSize(BUNDLED, find(BUNDLED, 'z-image-turbo-compact'))).toBe(5_976_144_612)
  const twice = { components: { llm: 'vae/ae.safetensors', vae: 'vae/ae.safetensors' } }
  expect(filesFor(BUNDLED, twice)).toHaveLength(1)

  const compact = find(BUNDLED, 'hidream-o1-image-compact')
  const path = '/m/checkpoints/hidream_o1_image_bf16.safetensors'
  expect(engineArgs('/m', compact)).toEqual(['--model', path, '--flow-shift', '3', '--type', 'q8_0'])
  expect(engineArgs('/m', find(BUNDLED, 'animagine-xl-4-lite'), path => path).slice(-3)).toEqual([
    '--type',
    'q4_K',
    '--vae-tiling',
  ])

  const reader = find(BUNDLED, 'gemma-4-12b')
  expect(visionFor(BUNDLED, reader)?.size).toBe(175_115_616)
  expect(visionFor({ ...BUNDLED, files: {} }, reader)).toBeNull()
  expect(visionFor(BUNDLED, compact)).toBeNull()
  expect(BUNDLED.models.filter(takesRefImages).map(model => model.id)).toEqual(['flux2-klein-4b-hq', 'flux2-klein-4b'])
})
