// Stands in for stable-diffusion.cpp's sd-cli: its command line and its output, with no model behind them. It draws a
// sun over hills, coloured by the seed.
//
//   node sd-cli.mjs <path of the program it is installed as> [arguments…]
//
// The engine gets hardly any environment, so it is steered by the first model file. When that is JSON, it says how
// drawing goes, in general and on the `card`, `offload` (the model in system memory) or on the `processor`:
//   {ms}          a step takes so long          {says}        lines of output, before the first step
//   {exit}        ends there with this code or signal
//   {ends}        ends after the picture with this code       {picture}   bytes written instead of a picture
//   {ignoresStop} does not end when asked to
// `broken.txt` beside the program: what it complains of instead of starting. It notes each run in `runs.jsonl`, two
// folders up from the program.
import { appendFileSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { deflateSync, crc32 as zlibCrc } from 'node:zlib'

const [program, ...args] = process.argv.slice(2)
const folder = dirname(program)
const variant = basename(folder)

const MODELS = ['--model', '--diffusion-model', '--llm', '--vae', '--clip_l', '--t5xxl']
const TAKES_VALUE = [
  ...MODELS,
  ...['--flow-shift', '--type', '--prompt-file', '--negative-prompt-file', '--width', '--height', '--seed', '--steps'],
  ...['--cfg-scale', '--sampling-method', '--output', '--threads', '--flash-attn', '--params-backend', '--ref-image'],
]
const FLAGS = ['--vae-tiling', '--mmap', '--offload-to-cpu']

function parse(list) {
  const given = {}
  for (let at = 0; at < list.length; at++) {
    const name = list[at]
    if (TAKES_VALUE.includes(name)) given[name] = list[++at]
    else if (FLAGS.includes(name)) given[name] = true
    else {
      console.error(`error: unknown argument: ${name}`)
      process.exit(1)
    }
  }
  return given
}

const later = ms => new Promise(resolve => setTimeout(resolve, ms))
const info = text => console.log(`[INFO ] stable-diffusion.cpp:1234 - ${text}`)
/** As the engine does it: the line stays open, and the next bar writes over it. */
const bar = (done, total) => {
  const drawn = '='.repeat(Math.round((50 * done) / total)).padEnd(50)
  process.stdout.write(`\r  |${drawn}| ${done}/${total} - 1.25s/it\x1b[K${done === total ? '\n' : ''}`)
}

const crcTable = Array.from({ length: 256 }, (_, n) => {
  let c = n
  for (let bit = 0; bit < 8; bit++) c = c & 1 ? 0xedb88320 ^ (c >>> 1) : c >>> 1
  return c
})
const crc32 = zlibCrc ?? (bytes => ~bytes.reduce((c, byte) => crcTable[(c ^ byte) & 0xff] ^ (c >>> 8), -1) >>> 0)

function chunk(name, data) {
  const body = Buffer.concat([Buffer.from(name), data])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(data.length)
  body.copy(whole, 4)
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}

function draw(width, height, seed) {
  const tint = [0, 1, 2].map(n => 0.6 + 0.4 * Math.sin(seed + 2 * n))
  const rows = Buffer.alloc(height * (1 + width * 3))
  const sun = { x: width * (0.3 + 0.4 * Math.abs(Math.sin(seed))), y: height * 0.35, r: Math.min(width, height) * 0.14 }
  const hill = Array.from({ length: width }, (_, x) => height * (0.72 + 0.06 * Math.sin((x / width) * 7 + seed)))
  for (let y = 0, at = 0; y < height; y++) {
    rows[at++] = 0
    for (let x = 0; x < width; x++) {
      const inSun = (x - sun.x) ** 2 + (y - sun.y) ** 2 < sun.r ** 2
      const light = y > hill[x] ? 60 : inSun ? 250 : 120 + (90 * y) / height
      for (const share of tint) rows[at++] = inSun && y <= hill[x] ? light : light * share
    }
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width)
  head.writeUInt32BE(height, 4)
  head.set([8, 2], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  const data = deflateSync(rows, { level: 1 })
  return Buffer.concat([signature, chunk('IHDR', head), chunk('IDAT', data), chunk('IEND', Buffer.alloc(0))])
}

function scriptOf(file, where) {
  try {
    const text = statSync(file).size < 100_000 ? readFileSync(file, 'utf8') : ''
    const script = text.startsWith('{') ? JSON.parse(text) : {}
    return { ...script, ...script[where] }
  } catch (error) {
    console.error(`[ERROR] model.cpp:100 - load ${file} failed: ${error.message}`)
    return process.exit(1)
  }
}

function note(given) {
  const prompt = readFileSync(given['--prompt-file'], 'utf8')
  const negative = readFileSync(given['--negative-prompt-file'], 'utf8')
  const mode = (statSync(given['--prompt-file']).mode & 0o777).toString(8)
  const run = { pid: process.pid, variant, args, env: process.env, prompt, negative, mode }
  appendFileSync(join(dirname(folder), 'runs.jsonl'), `${JSON.stringify(run)}\n`)
}

async function main(given) {
  note(given)
  const where = variant.endsWith('cpu') ? 'processor' : given['--offload-to-cpu'] ? 'offload' : 'card'
  const how = scriptOf(given[MODELS.find(name => given[name])], where)
  if (how.ignoresStop) process.on('SIGTERM', () => {})
  const steps = Number(given['--steps'])
  info('loading model')
  for (const tensor of [1, 2, 3]) bar(tensor * 100, 300)
  for (const line of how.says ?? []) console.error(line)
  if (typeof how.exit === 'number') process.exit(how.exit)
  if (how.exit) process.kill(process.pid, how.exit)
  info(`sampling using ${given['--sampling-method']} method`)
  for (let step = 1; step <= steps; step++) {
    await later(how.ms ?? 0)
    bar(step, steps)
  }
  info('decoding 1 latents')
  const size = [Number(given['--width']), Number(given['--height'])]
  if (how.picture === undefined) writeFileSync(given['--output'], draw(...size, Number(given['--seed'])))
  else if (how.picture) writeFileSync(given['--output'], Buffer.alloc(how.picture))
  process.exitCode = how.ends ?? 0
}

const broken = join(folder, 'broken.txt')
if (existsSync(broken)) {
  console.error(readFileSync(broken, 'utf8'))
  process.exit(127)
}
await main(parse(args))
