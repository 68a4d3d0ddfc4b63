import type { Taken } from '../../own-pages/messages.ts'
import { byId, h } from './dom.ts'

/** A copy that takes longer than this is told of. */
const QUIET = 400

/** Answers where the copy, or the folder it was dropped in, lies. */
function upload(drop: string, { file, name }: Taken, stop: AbortSignal, progress: (sent: number) => void) {
  return new Promise<string>((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('POST', `upload?${new URLSearchParams({ drop, name })}`)
    request.upload.onprogress = event => progress(event.loaded)
    request.onload = () =>
      request.status === 200 ? resolve(request.responseText) : reject(new Error(request.responseText))
    request.onerror = () => reject(new Error('This file could not be taken.'))
    request.onabort = () => resolve('')
    stop.addEventListener('abort', () => request.abort())
    request.send(file)
  })
}

/** Says how far the copying is, with a Stop. */
function progressCard(name: string, stop: () => void) {
  const bar = h('progress', { max: 1, value: 0 })
  const left = h('span')
  const row = h('div', { class: 'notice-row' }, left, h('button', { class: 'small', onclick: stop }, 'Stop'))
  const card = h('div', { class: 'notice taking' }, h('strong', {}, `Taking “${name}”`), bar, row)
  const start = performance.now()
  const timer = setTimeout(() => byId('notices').append(card), QUIET)
  return {
    at(part: number) {
      bar.value = part
      const passed = (performance.now() - start) / 1000
      const seconds = Math.ceil((passed / part) * (1 - part))
      // A guess from the first moments would jump.
      left.textContent = passed > 2 && passed + seconds > 10 ? `${seconds} s left` : `${Math.floor(part * 100)} %`
    },
    end() {
      clearTimeout(timer)
      card.remove()
    },
    fail(text: string) {
      clearTimeout(timer)
      card.replaceChildren(h('strong', {}, `“${name}” was not taken`), h('p', {}, text))
      byId('notices').append(card)
      setTimeout(() => card.remove(), 8000)
    },
  }
}

/** Lays copies on the suite's disk; null when that was stopped or failed. `paths` are those of what lies at the top. */
export async function copyFiles(files: Taken[]) {
  const drop = crypto.randomUUID()
  const paths = new Map<string, string>()
  const all = files.reduce((sum, { file }) => sum + file.size, 0) || 1
  const stop = new AbortController()
  const card = progressCard(files[0]?.name ?? '', () => stop.abort())
  let before = 0
  try {
    for (const taken of files) {
      paths.set(
        taken.name.split('/')[0],
        await upload(drop, taken, stop.signal, sent => card.at((before + sent) / all)),
      )
      if (stop.signal.aborted) break
      before += taken.file.size
    }
    card.end()
  } catch (error) {
    card.fail(error instanceof Error ? error.message : '')
    return null
  }
  return stop.signal.aborted || !files.length ? null : { drop, paths }
}
