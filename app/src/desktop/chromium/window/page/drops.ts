import { byId, h } from './dom.ts'
import type { Link } from './link.ts'
import { placeIn } from './pointer.ts'
import type { Target, Windows } from './windows.ts'

interface Taken {
  file: File
  /** With the folders it was dropped in. */
  name: string
}

const MOST_FILES = 5000
/** A copy that takes longer than this is told of. */
const QUIET = 400

const entryFiles = (entry: FileSystemFileEntry) => new Promise<File>((resolve, reject) => entry.file(resolve, reject))
const entryList = (reader: FileSystemDirectoryReader) =>
  new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject))

async function walk(entry: FileSystemEntry, into: Taken[]): Promise<void> {
  if (into.length >= MOST_FILES) return
  if (entry.isFile) {
    into.push({ file: await entryFiles(entry as FileSystemFileEntry), name: entry.fullPath.replace(/^\//, '') })
    return
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader()
  // It hands out a hundred at a time.
  for (let part = await entryList(reader); part.length; part = await entryList(reader)) {
    for (const child of part) await walk(child, into)
  }
}

async function filesOf(data: DataTransfer): Promise<Taken[]> {
  const plain = [...data.files].map(file => ({ file, name: file.name }))
  const entries = [...data.items].map(item => item.webkitGetAsEntry())
  if (!entries.some(entry => entry?.isDirectory)) return plain
  const files: Taken[] = []
  for (const entry of entries) if (entry) await walk(entry, files)
  return files
}

function upload(drop: string, { file, name }: Taken, stop: AbortSignal, progress: (sent: number) => void) {
  return new Promise<void>((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('POST', `upload?${new URLSearchParams({ drop, name })}`)
    request.upload.onprogress = event => progress(event.loaded)
    request.onload = () => (request.status === 200 ? resolve() : reject(new Error(request.responseText)))
    request.onerror = () => reject(new Error('This file could not be taken.'))
    request.onabort = () => resolve()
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

/** Files and text dropped on a page reach it; dropped anywhere else, they never make the browser leave. */
export function followDrops(windows: Windows, link: Link) {
  let over: Target | null = null
  const send = (target: Target, event: DragEvent, action: 'over' | 'leave' | 'drop', files: string, text: string) => {
    link.send({
      type: 'input',
      view: target.view.id,
      input: { type: 'drop', action, ...placeIn(target, event), files, text },
    })
  }
  const hasFiles = (event: DragEvent) => event.dataTransfer?.types.includes('Files') ?? false

  window.addEventListener('dragover', event => {
    event.preventDefault()
    const target = windows.at(event.target)
    if (over && over.view.id !== target?.view.id) send(over, event, 'leave', '', '')
    over = target
    if (event.dataTransfer) event.dataTransfer.dropEffect = target ? 'copy' : 'none'
    // Browsers name what is dragged only once it is dropped.
    if (target) send(target, event, 'over', hasFiles(event) ? 'some' : '', hasFiles(event) ? '' : ' ')
  })
  window.addEventListener('dragleave', event => {
    if (event.relatedTarget || !over) return
    send(over, event, 'leave', '', '')
    over = null
  })
  window.addEventListener('drop', async event => {
    event.preventDefault()
    const target = windows.at(event.target)
    const data = event.dataTransfer
    over = null
    if (!target || !data) return
    if (!hasFiles(event)) return send(target, event, 'drop', '', data.getData('text/plain'))
    const files = await filesOf(data)
    const drop = crypto.randomUUID()
    const all = files.reduce((sum, { file }) => sum + file.size, 0) || 1
    const stop = new AbortController()
    const card = progressCard(files[0]?.name ?? '', () => stop.abort())
    let before = 0
    try {
      for (const taken of files) {
        await upload(drop, taken, stop.signal, sent => card.at((before + sent) / all))
        if (stop.signal.aborted) break
        before += taken.file.size
      }
      card.end()
    } catch (error) {
      card.fail(error instanceof Error ? error.message : '')
      stop.abort()
    }
    if (stop.signal.aborted || !files.length) send(target, event, 'leave', '', '')
    else send(target, event, 'drop', drop, '')
  })
}
