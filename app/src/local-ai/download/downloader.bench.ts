// Brings a model of 512 MB from a server on this computer: speed, and whether the app stays awake meanwhile.
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay, performance } from 'node:perf_hooks'
import { Worker } from 'node:worker_threads'
import { BUNDLED } from '../catalog/catalog.ts'
import { Store } from '../store/store.ts'
import { MIB } from '../units.ts'
import { Downloader } from './downloader.ts'

const SIZE = 512 * MIB
// In a thread of its own, so that only the download is measured.
const server = new Worker(
  `const { parentPort } = require('node:worker_threads')
  const piece = Buffer.alloc(${MIB})
  const server = require('node:http').createServer(async (request, answer) => {
    answer.writeHead(200, { 'content-length': ${SIZE} })
    for (let n = 0; n < ${SIZE / MIB}; n++) if (!answer.write(piece)) await new Promise(go => answer.once('drain', go))
    answer.end()
  })
  server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port))`,
  { eval: true, execArgv: [] },
)
const [port] = await once(server, 'message')
const hash = createHash('sha256')
for (let n = 0; n < SIZE / MIB; n++) hash.update(Buffer.alloc(MIB))
const path = 'llm/a.gguf'
const file = { url: `http://127.0.0.1:${port}/`, size: SIZE, sha256: hash.digest('hex') }
const model = { ...BUNDLED.models[0], components: { model: path } }

const home = mkdtempSync(join(tmpdir(), 'download-'))
try {
  const downloader = new Downloader(new Store(home), (url, options) => fetch(url, options))
  let received = 0
  downloader.on('progress', view => {
    if (view.state === 'verifying') received = performance.now()
  })
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const start = performance.now()
  downloader.start({ files: { [path]: file }, models: [model] }, model)
  await once(downloader, 'installed')
  const end = performance.now()
  console.log(`download: ${Math.round(512_000 / (received - start))} MB/s`)
  console.log(`with its check: ${Math.round(512_000 / (end - start))} MB/s`)
  console.log(`longest stop of the main thread: ${(delay.max / 1e6).toFixed(1)} ms`)
} finally {
  rmSync(home, { recursive: true })
  await server.terminate()
}
