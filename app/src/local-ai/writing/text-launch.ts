import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { clamp } from '../../common/values.ts'
import { threads } from '../computer/guard.ts'
import type { WriterModel } from '../types.ts'

/** A writer as fitted for this computer. */
export interface Writer extends WriterModel {
  /** GB of `memoryGB` that don't fit on the graphics card. */
  systemGB?: number
  /** Catalog path of its picture reader, when a picture is to be read. */
  _mmproj?: string
}

/** What launching needs to know of a writer. */
export type Launched = Pick<Writer, 'components'> & { defaults: Partial<Writer['defaults']> }

const CTX = { usual: 8_192, least: 2_048, most: 32_768 }

/** Tokens that the writer reads at once. */
export function contextOf({ defaults }: Pick<Launched, 'defaults'>) {
  const ctx = Math.trunc(Number(defaults?.ctx ?? CTX.usual))
  return clamp(Number.isNaN(ctx) ? CTX.usual : ctx, CTX.least, CTX.most)
}

export interface TextArgsOptions {
  platform?: string
  /** Unix socket to listen on, instead of the port. */
  socket?: string
  /** Layers to put on the graphics card. */
  layers?: number | null
  /** Keeps the Vulkan build off the card. */
  noDevice?: boolean
  mmproj?: string
  /** The path to pass for a catalog path. */
  resolve?: (rel: string) => string
}

/** The writing engine's arguments. `gpu`: the load puts layers on the graphics. */
export function textArgs(
  modelsDir: string,
  model: Launched,
  port: number,
  gpu: boolean,
  options: TextArgsOptions = {},
) {
  const { platform = process.platform, socket, layers, noDevice, mmproj } = options
  const pathOf = options.resolve ?? ((rel: string) => join(modelsDir, ...rel.split('/')))
  const onGraphics = () => {
    if (typeof layers === 'number') return ['-ngl', String(Math.max(0, Math.trunc(layers)))]
    // Elsewhere the engine fits the layers to the card's free memory: asking for all of them fails on a busy card.
    return platform === 'darwin' ? ['-ngl', '999'] : ['--fit', 'on']
  }
  return [
    ...(socket ? ['--host', socket] : ['--host', '127.0.0.1', '--port', String(port)]),
    '-m',
    pathOf(model.components.text_model ?? ''),
    '-c',
    String(contextOf(model)),
    // One answer at a time: by default the engine takes memory for four whole contexts.
    '-np',
    '1',
    // Or it keeps up to 8 GiB of past prompts, which no memory rule counts.
    '--cache-ram',
    '0',
    '--jinja',
    '--no-webui',
    '--no-slots',
    // The level that prints what was put on the graphics card.
    '-lv',
    '4',
    ...(gpu ? onGraphics() : []),
    ...(noDevice ? ['--device', 'none'] : []),
    ...(mmproj ? ['--mmproj', pathOf(mmproj)] : []),
    '-t',
    String(threads()),
  ]
}

const MAX_SOCKET_BYTES = 100

/**
 * The socket that the writing engine listens on, or '' for a port. Only macOS has one: there it needs no permission to
 * act as a network server.
 */
export function socketPlace(platform: string = process.platform, folder: string = tmpdir()) {
  if (platform !== 'darwin') return ''
  const path = join(folder, `xm-w${process.pid.toString(36)}.sock`)
  return Buffer.byteLength(path) <= MAX_SOCKET_BYTES ? path : ''
}

/** A loopback port that is free at this moment. */
export async function freePort() {
  const server = createServer()
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  server.close()
  await once(server, 'close')
  return typeof address === 'object' && address ? address.port : 0
}

/** The key of one launch: given to the engine in its environment, never in its arguments, a file or the log. */
export const newKey = () => randomBytes(24).toString('hex')
