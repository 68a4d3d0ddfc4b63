import { fileURLToPath } from 'node:url'

declare const QF_BUILT: boolean | undefined

/** Set in a built copy, where every bundle lies at the top of the folder that holds the pages and fonts. */
const built = typeof QF_BUILT !== 'undefined'

const root = new URL(built ? './' : '../', import.meta.url)

/** The path of one of the suite's own files, named from `app/src`: `ownFile('shell/index.html')`. */
export const ownFile = (name: string) => fileURLToPath(new URL(name, root))

/** `--import tsx` alone leaves a thread without its loader: it has to be registered in there. */
function readSource() {
  const api = JSON.stringify(import.meta.resolve('tsx/esm/api'))
  return `data:text/javascript,${encodeURIComponent(`import { register } from ${api}; register()`)}`
}

/** A worker's script and how to start it, named from `app/src`: `audio/render/join.worker.ts`. */
export const workerScript = (name: string) =>
  built
    ? { file: ownFile(name.replaceAll('/', '-').replace(/\.ts$/, '.js')), execArgv: [] }
    : { file: ownFile(name), execArgv: ['--import', readSource()] }
