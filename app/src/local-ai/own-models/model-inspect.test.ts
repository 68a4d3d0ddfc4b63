/*
 * Writes small made-up GGUF and safetensors heads to files in one temporary folder and checks what
 * inspect makes of them. The look helper joins the steps: it writes a head at a chosen file size
 * and returns the classification. Ordinary and refused files come first, then randomly damaged
 * heads, then huge ones that go straight to the two readers. Files stay in the folder until the
 * end, which the split-set test relies on.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { gguf, type Key, safetensors, writeModel } from '../../../test/model-files.ts'
import { MIB } from '../units.ts'
import { inspect, isClassification, REASONS, readGguf, readSafetensors, type SkipCode } from './model-inspect.ts'

const dir = mkdtempSync(join(tmpdir(), 'inspect-'))
afterAll(() => rmSync(dir, { recursive: true }))
/**
 * Just above the 40 MiB minimum, so a file of this size is not passed over as small.
 */
const BIG = 41 * MIB
const look = (name: string, head: Buffer | string, size = BIG) => inspect(writeModel(join(dir, name), head, size))
/**
 * The capital L matters: inspectGguf lower-cases the architecture before it builds the key
 * 'llama.context_length', so this only counts as a writer if that happens.
 */
const llama: Record<string, Key> = { 'general.architecture': 'Llama', 'llama.context_length': 4096 }

test('a writer says what it is', () => {
  // ' Hf ' trims to a two-letter placeholder, so the name has to come from elsewhere. 'Never'
  // would be accepted if it were read, so expecting the file's name also pins that reading ends at
  // the tokenizer's keys.
  const head = gguf({
    'general.name': ' Hf ',
    'general.tags': ['a', 'b'],
    'general.sizes': [1, 2, 3],
    ...llama,
    'llama.expert_count': 8,
    'general.size_label': '7B',
    'general.license': 'mit',
    'tokenizer.ggml.tokens': ['never read'],
    'general.basename': 'Never',
  })
  expect(look('My_own  writer.gguf', head)).toEqual({
    kind: 'text',
    name: 'My own writer',
    size: BIG,
    arch: 'llama',
    sizeLabel: '7B',
    license: 'mit',
    contextLength: 4096,
    moe: true,
    split: 0,
  })
})

test('a split set is one writer, and nothing with a piece missing', () => {
  const name = (n: number) => `Big_one-0000${n}-of-00003.gguf`
  // Each piece is looked at right after it is written, so the first one is judged while pieces 2
  // and 3 do not exist yet.
  const pieces = [1, 2, 3].map(n => look(name(n), gguf(llama), 20 * MIB))
  expect(pieces[0]).toEqual({ skip: 'split-missing', reason: REASONS['split-missing'] })
  expect(pieces[1]).toEqual({ skip: 'split-part', reason: '' })
  // The set is complete now. Each piece is under the 40 MiB minimum, but the sum counts: 3 × 20 =
  // 60 MiB.
  expect(inspect(join(dir, name(1)))).toMatchObject({ kind: 'text', name: 'Big one', size: 60 * MIB, split: 3 })
})

const CLIP = 'conditioner.embedders.'
const UNET = 'model.diffusion_model.in'
const VAE = 'first_stage_model.x'
// Rows without a size get BIG through look's default. Several differ from a good file in one
// respect: 'embed.gguf' is the llama writer plus a pooling key, and 'half.safetensors' has both
// SDXL text encoders but no image decoder.
test.each<[SkipCode, string, Buffer | string, number?]>([
  ['not-gguf', 'text.gguf', 'no model'],
  ['not-gguf', 'keys.gguf', gguf(llama, { count: 100_001 })],
  ['gguf-version', 'old.gguf', gguf(llama, { version: 1 })],
  ['unreadable', 'short.gguf', gguf(llama, { count: 3 }).subarray(0, -2), 1],
  ['image-part', 'flux.gguf', gguf({ 'general.architecture': 'flux' })],
  ['image-part', 'none.gguf', gguf({})],
  ['not-writer', 'embed.gguf', gguf({ ...llama, 'llama.pooling_type': 1 })],
  ['not-writer', 'bert.gguf', gguf({ 'general.architecture': 'bert' })],
  ['small', 'small.gguf', gguf(llama), 30 * MIB],
  ['small', 'small.safetensors', safetensors([UNET]), MIB],
  ['not-safetensors', 'two.safetensors', Buffer.from('0200000000000000', 'hex')],
  ['not-safetensors', 'long.safetensors', Buffer.from('ffffffffffffffff', 'hex')],
  ['lora', 'lora.safetensors', safetensors(['x.lora_up.weight'])],
  ['vae', 'vae.safetensors', safetensors(['decoder.up.0'])],
  ['text-encoder', 'clip.safetensors', safetensors(['text_model.a'])],
  ['art-unknown', 'half.safetensors', safetensors([UNET, `${CLIP}0.a`, `${CLIP}1.a`])],
  ['not-gguf', 'readme.txt', 'Hi'],
])('%s: %s', (code, name, head, size) => {
  expect(look(name, head, size)).toEqual({ skip: code, reason: REASONS[code] })
})

test('picture readers, whole checkpoints, and parts with a sentence of their own', () => {
  // A size of 1 passes here because picture readers are recognised before the minimum size is
  // checked.
  expect(look('mmproj-x.gguf', gguf(llama), 1)).toMatchObject({ kind: 'vision', name: 'mmproj-x' })
  expect(look('x.gguf', gguf({ 'general.type': 'mmproj' }), 1)).toMatchObject({ kind: 'vision' })
  // The title in the metadata wins over the file name 'a', and its quotes and accent must come
  // through the header's JSON unchanged.
  const sdxl = safetensors([UNET, VAE, `${CLIP}0.a`, `${CLIP}1.a`], { 'modelspec.title': 'My "XL" \u00e9' })
  expect(look('a.safetensors', sdxl)).toEqual({ kind: 'art', name: 'My "XL" é', size: BIG, family: 'sdxl' })
  const sd1 = safetensors([UNET, VAE, 'cond_stage_model.transformer.a'])
  expect(look('old_one.safetensors', sd1)).toMatchObject({ name: 'old one', family: 'sd1' })
  // With encoder 0 but no encoder 1 it is taken for a refiner, although the decoder is there.
  expect(look('refiner.safetensors', safetensors([UNET, VAE, `${CLIP}0.a`]))).toMatchObject({
    skip: 'art-unknown',
    reason: expect.stringContaining('An SDXL refiner'),
  })
  expect(look('flux.safetensors', safetensors(['model.diffusion_model.double_blocks.0']))).toMatchObject({
    skip: 'image-part',
    reason: expect.stringContaining('A FLUX model on its own'),
  })
})

test('a pickle file is never opened, not even looked for', () => {
  // The file does not exist, so any attempt to stat it would give 'unreadable' instead of
  // 'pickle'.
  expect(inspect(join(dir, 'gone.ckpt'))).toEqual({ skip: 'pickle', reason: REASONS.pickle })
  expect(inspect(join(dir, 'gone.gguf'))).toMatchObject({ skip: 'unreadable' })
  expect(inspect(dir)).toMatchObject({ skip: 'unreadable' })
})

/** Numbers that look random and are the same in each run. */
function dice(seed: number) {
  let state = seed
  return (below: number) => {
    // Math.imul keeps the low 32 bits exact where a plain product would lose them, and >>> 0 makes
    // the result unsigned. Seed 5 gives 1,022,226,848, about 0.238 of 2 ** 32, so the first
    // roll(4) is 0.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

test('cut and changed heads are read or refused, never a failure', () => {
  const roll = dice(5)
  const heads = {
    gguf: gguf({ ...llama, 'general.tags': ['a', 'bc'], 'general.sizes': [1, 2], 'general.name': 'A writer' }),
    safetensors: safetensors([UNET, VAE, `${CLIP}0.a`, `${CLIP}1.a`], { a: 'b\\"' }),
  }
  for (let n = 0; n < 500; n++) {
    const type = n % 2 ? 'gguf' : 'safetensors'
    // Buffer.from copies the bytes; subarray alone shares memory, and the changes below would pile
    // up in the original head. About one head in four is cut, possibly to nothing.
    const head = Buffer.from(heads[type].subarray(0, roll(4) ? undefined : roll(heads[type].length)))
    // Changes up to three bytes. About a third become 255, which turns length fields into huge
    // numbers.
    for (let flips = roll(4); flips && head.length; flips--) head[roll(head.length)] = roll(3) ? roll(256) : 255
    // A skip counts as well as a model: the result only has to be a well-formed record.
    expect(isClassification(look(`fuzz.${type}`, head, roll(5) ? BIG : 0))).toBe(true)
  }
})

/** Heads made to take memory or time. */
const u64 = (n: number) => {
  const bytes = Buffer.alloc(8)
  bytes.writeBigUInt64LE(BigInt(n))
  return bytes
}
/**
 * The length prefix matches the bytes that follow exactly, so the reader can't refuse the head for
 * a wrong length and has to face its contents.
 */
const json = (start: string, filler: string, megabytes: number) =>
  Buffer.concat([u64(megabytes * MIB), Buffer.from(start), Buffer.alloc(megabytes * MIB - start.length, filler)])
const nested = (inner: string) => {
  const level = Buffer.from(`09000000${inner}`, 'hex')
  const head = gguf({ 'x.list': [1] })
  // The last 16 bytes of a valid one-item list make way for the same 12 bytes repeated through 95
  // MiB, over eight million times.
  return Buffer.concat([head.subarray(0, head.length - 16), Buffer.alloc(95 * MIB, level)])
}
test.each<[string, () => Buffer]>([
  ['objects.safetensors', () => json('{"a":[', '{},', 16)],
  ['numbers.safetensors', () => json('{"a":[', '0,', 16)],
  ['deep.safetensors', () => json('{"a":', '[', 16)],
  ['names.safetensors', () => json('{', '"a":1,', 16)],
  ['text.safetensors', () => json('{"', 'a', 16)],
  ['blanks.safetensors', () => json('{', ' ', 16)],
  ['deep.gguf', () => nested('0100000000000000')],
  ['empty-texts.gguf', () => Buffer.concat([gguf({ x: ['a'] }).subarray(0, -17), u64(2 ** 50)])],
])('a hostile head stays within bounds: %s', (name, make) => {
  const file = join(dir, name)
  writeModel(file, make(), 100 * MIB)
  const before = process.memoryUsage().heapUsed
  // Calls the readers directly, because inspect would catch a throw and report it as 'unreadable'.
  const read = name.endsWith('gguf') ? readGguf(file) : readSafetensors(file)
  expect(read.error).toMatch(/^(unreadable|not-safetensors)$/)
  // heapUsed counts JavaScript objects and not the bytes of buffers, so this measures what parsing
  // builds up.
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(150 * MIB)
  // Frees 100 MiB of disk before the next case instead of at the end.
  rmSync(file)
})
