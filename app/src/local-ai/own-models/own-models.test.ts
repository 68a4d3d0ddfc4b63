/*
 * Runs the whole path of a person's own models on real files: listFiles and collect find and
 * classify them, entries turns them into catalogue entries, and adoptKnown and dropInstalled match
 * those with the listed models. Each test starts with an empty temporary folder, because collect
 * also looks at what lies around a picked file. The cache and the entries are changed in place, so
 * in several tests the order of the calls is part of what is checked.
 */
import { linkSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { gguf, safetensors, writeModel } from '../../../test/model-files.ts'
import { BUNDLED, visionFor } from '../catalog/catalog.ts'
import type { CachedInfo } from '../store/own-record.ts'
import { MIB } from '../units.ts'
import { adoptKnown, clashes, collect, dropInstalled, entries, idFor, listFiles, textMemory } from './own-models.ts'

let dir: string
// void drops the value of the assignment, so the hook returns nothing.
beforeEach(() => void (dir = mkdtempSync(join(tmpdir(), 'own-'))))
afterEach(() => rmSync(dir, { recursive: true }))

/**
 * An architecture and its context length are the least that inspect accepts as a writer.
 */
const WRITER = gguf({ 'general.architecture': 'llama', 'llama.context_length': 4096 })
const READER = gguf({ 'general.architecture': 'clip' })
const at = (...names: string[]) => join(dir, ...names)
const writer = (name: string, size = 41 * MIB) => writeModel(at(name), WRITER, size)
/**
 * No size is given, since picture readers have no minimum.
 */
const reader = (name: string) => writeModel(at(name), READER)
const own = (over: { files?: string[]; dirs?: string[]; hidden?: string[] }) => ({
  files: [],
  dirs: [],
  hidden: [],
  ...over,
})

test('a folder is searched a few levels deep, without hidden places, links and system folders', () => {
  // The last name lies four folders down, the deepest level still searched; the first one below
  // has a fifth and must not appear. The .ckpt file is listed too, so that the person can be told
  // why it is not used.
  const found = ['a.gguf', 'B.SafeTensors', 'old.ckpt', '1/2/3/4/deep.gguf'].map(name => writeModel(at(name), ''))
  for (const name of ['1/2/3/4/5/x.gguf', '.hidden/x.gguf', 'Node_Modules/x.gguf', '.x.gguf', 'readme.txt'])
    writeModel(at(name), '')
  // Both links lead to files that are found anyway, so following either would show up as an extra
  // path.
  symlinkSync(found[0], at('link.gguf'))
  symlinkSync(at('1'), at('linked'))
  expect(listFiles(dir).sort()).toEqual(found.sort())
  expect(listFiles(at('gone'))).toEqual([])
  const many = at('many')
  mkdirSync(many)
  // Goes 50 past the limit of 20,000 to show that the list is cut and the search does not fail.
  for (let n = 0; n < 20_050; n++) writeFileSync(join(many, `${n}.gguf`), '')
  expect(listFiles(many)).toHaveLength(20_000)
})

test('everything the person added is looked at once, and the suite’s own downloads are left out', () => {
  const picked = writer('models/Picked.gguf')
  writer('models/Other.gguf')
  reader('models/Picked-mmproj-f16.gguf')
  const hidden = writer('models/Hidden.gguf')
  writeModel(at('models/old.ckpt'), 'never opened')
  // A hard link is a second name for the same file on disk, so 'again.gguf' must not appear as
  // another model.
  linkSync(picked, at('models/again.gguf'))
  const app = writer('app/llm/Installed.gguf')
  // The same file as the suite's own download under another name: it counts as an installed copy,
  // not as a model.
  linkSync(app, at('models/copy.gguf'))

  // '/gone' stands for a file kept from an earlier look that is no longer there.
  const cache: Record<string, CachedInfo> = { '/gone': { v: 2, size: 0, mtimeMs: 0, info: {} } }
  const record = own({
    files: [picked, at('gone.gguf')],
    dirs: [at('models'), at('app'), at('away')],
    hidden: [hidden],
  })
  const { items, skipped, folders } = collect(record, cache, { skipDirs: [at('app')], appFiles: [app] })

  const seen = items.map(item => [item.file.slice(dir.length + 1), item.source, item.info?.kind ?? 'missing'])
  expect(seen.sort()).toEqual([
    ['gone.gguf', 'file', 'missing'],
    ['models/Other.gguf', 'folder', 'text'],
    ['models/Picked-mmproj-f16.gguf', 'folder', 'vision'],
    ['models/Picked.gguf', 'file', 'text'],
  ])
  expect(skipped.map(({ reason }) => reason)).toEqual([expect.stringContaining('can run code')])
  // Only Other.gguf counts as found in the first folder: Picked.gguf was added by itself, and a
  // picture reader is neither a writer nor an art model.
  expect(folders).toEqual([
    { dir: at('models'), available: true, appFolder: false, installedCopies: 1, found: 1 },
    { dir: at('app'), available: true, appFolder: true, installedCopies: 0, found: 0 },
    { dir: at('away'), available: false, appFolder: false, installedCopies: 0, found: 0 },
  ])
  // Three models with info and one skipped file make four, which leaves no room for '/gone'.
  expect(Object.keys(cache)).toHaveLength(4)

  // Alone, the picked writer still brings its picture reader.
  expect(collect(own({ files: [picked] }), {}).items.map(item => item.info?.kind)).toEqual(['text', 'vision'])
})

test('an unchanged file is not read again, a changed or oddly kept one is', () => {
  const file = writer('a.gguf')
  const cache: Record<string, CachedInfo> = {}
  const name = () => collect(own({ files: [file] }), cache).items[0]?.info?.name
  expect(name()).toBe('a')
  // The false name is a marker: it comes back only if the kept record is used without reading the
  // file.
  cache[file].info.name = 'kept'
  expect(name()).toBe('kept')
  // A name that is not text fails isClassification, so the file is read again although it has not
  // changed.
  cache[file].info = { kind: 'text', name: 5 }
  expect(name()).toBe('a')
  cache[file].info.name = 'kept'
  // Sets the modification time to one second after 1970; size and contents stay the same, so the
  // time alone must cause the new look.
  utimesSync(file, 1, 1)
  expect(name()).toBe('a')
})

test('a split model whose last piece arrives later is found then', () => {
  const piece = (n: number) => writer(`big-0000${n}-of-00002.gguf`)
  // Both looks share the cache. The first piece itself does not change when the second arrives, so
  // a kept 'split-missing' must not be taken as final.
  const [record, cache] = [own({ files: [piece(1)] }), {}]
  expect(collect(record, cache).skipped).toHaveLength(1)
  piece(2)
  expect(collect(record, cache).items[0]?.info).toMatchObject({ size: 82 * MIB, split: 2 })
})

test('a picture reader goes only with the writer it was made for', () => {
  // Gives the path of the picture reader for each writer, in order, or undefined where there is
  // none.
  const pairs = (...files: string[]) => {
    const { models, vision, files: records } = entries(collect(own({ files }), {}).items)
    return models.map(model => visionFor({ files: records, models, vision }, model)?.path)
  }
  const path = (name: string) => `own/${idFor(at(name))}`
  // Without quantisation and extension these become 'llava-7b' and 'other', the names looked for
  // in the readers' file names.
  const [first, second] = [writer('Llava-7B-Q4_K_M.gguf'), writer('Other-f16.gguf')]
  reader('mmproj-unrelated.gguf')
  // Neither name matches, and with two writers in the folder it is unclear whose reader it is.
  // With one writer and one reader, as in the next line, they go together.
  expect(pairs(first, second)).toEqual([undefined, undefined])
  expect(pairs(first)).toEqual([path('mmproj-unrelated.gguf')])
  reader('llava-7b-mmproj.gguf')
  // The matching name decides for the first writer. The second gets nothing, as no reader carries
  // its name and the folder holds more than one.
  expect(pairs(first, second)).toEqual([path('llava-7b-mmproj.gguf'), undefined])
})

test('own models are entries like any other', () => {
  const art = writeModel(
    at('My_mix.safetensors'),
    safetensors(['model.diffusion_model.a', 'first_stage_model.a', 'cond_stage_model.transformer.a']),
    41 * MIB,
  )
  const { models, files, paths } = entries(collect(own({ files: [writer('w.gguf'), art] }), {}).items)
  // The context is the smaller of 8,192 and the model's own 4,096.
  expect(models[0]).toMatchObject({
    id: expect.stringMatching(/^own-[0-9a-f]{12}$/),
    tagline: 'Your own writer (llama). Not tested by Quillane Forge: use Test to try it.',
    license: 'Your own file',
    defaults: { ctx: 4096, temperature: 0.8 },
  })
  // An art model's memory comes from its family's row, not from its file size.
  expect(models[1]).toMatchObject({
    name: 'My mix',
    tagline: 'Your own SD 1.5 art model. Not tested by Quillane Forge: use Test to draw a sample.',
    memoryGB: 2.5,
  })
  expect(files[`own/${models[1].id}`]).toEqual({ url: '', size: 41 * MIB, sha256: '', own: true })
  expect(paths.get(`own/${models[1].id}`)).toBe(art)
  // For 4 GB: 4 × 1.05 + 1.5 = 5.7, then 5.7 × 1.1 + 0.8 = 7.07, rounded to 7.1. The second figure
  // starts from the rounded first one.
  expect([4, 2.5].map(gb => textMemory(gb * 2 ** 30))).toEqual([
    { memoryGB: 5.7, recommendedGB: 7.1 },
    { memoryGB: 4.1, recommendedGB: 5.3 },
  ])
})

test('a copy of a listed model takes its name and settings, or goes when that one is installed', () => {
  // Matches the listed file by kind, exact size and file name regardless of case; the contents are
  // not compared.
  writer('mine/qwen3.5-9b-q4_k_m.gguf', BUNDLED.files['llm/Qwen3.5-9B-Q4_K_M.gguf'].size)
  const { items, folders } = collect(own({ dirs: [at('mine')] }), {})
  const known = adoptKnown(entries(items), BUNDLED)
  // The empty content shows that adoptKnown copies chosen fields only and leaves the rest of the
  // own entry as it was.
  expect(known.models[0]).toMatchObject({
    ownKnown: 'qwen3.5-9b',
    name: 'Qwen3.5 9B',
    tagline: 'The same file as Qwen3.5 9B in the Quillane Forge list.',
    memoryGB: 7,
    content: '',
  })
  // Has to come before the next call, which removes the model from the same object and changes the
  // folder's counts.
  expect(dropInstalled(known, folders, () => false).models).toHaveLength(1)
  expect(dropInstalled(known, folders, id => id === 'qwen3.5-9b').models).toEqual([])
  expect(folders[0]).toMatchObject({ found: 0, installedCopies: 1 })
})

test('folders clash where they really are', () => {
  mkdirSync(at('a/b'), { recursive: true })
  symlinkSync(at('a'), at('link'))
  // The link leads to a/b, which lies inside a; the second case is the reverse, a folder around a
  // listed one. 'ab' only begins with the same letter as 'a', so comparing paths as plain text
  // would wrongly report a clash.
  expect([clashes(at('link/b'), [at('a')]), clashes(dir, [at('a/b')]), clashes(at('a'), [at('ab')])]).toEqual([
    true,
    true,
    false,
  ])
})
