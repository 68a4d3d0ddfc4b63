// A suite that does nothing but download, for tests that kill it: carries on with what the last run left, or starts.
import { readFileSync } from 'node:fs'
import { Downloader } from '../src/local-ai/download/downloader.ts'
import { Store } from '../src/local-ai/store/store.ts'
import type { Catalog } from '../src/local-ai/types.ts'

const [home, list] = process.argv.slice(2)
const catalog: Catalog = JSON.parse(readFileSync(list, 'utf8'))
const store = new Store(home)
const downloader = new Downloader(store, (url, options) => fetch(url, options))
const awake = setInterval(() => {}, 1000)
const say = (...words: unknown[]) => process.stdout.write(`${words.join(' ')}\n`)

downloader.on('progress', view => say(view.state, view.file, view.received))
downloader.on('installed', () => clearInterval(awake))
const left = downloader.takeUp(catalog)
say('found', ...left.map(({ id }) => id))
if (left.length) for (const { id } of left) downloader.resume(id)
else downloader.start(catalog, catalog.models[0])
