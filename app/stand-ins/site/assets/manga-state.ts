// The open project: where it is kept, on this computer and in the account, and what the studio is doing with it.

import { parseJson } from '../../../src/common/files/json.ts'
import { clamp, recordOf } from '../../../src/common/values.ts'
import { $, call, sentenceOf } from './calls.ts'
import { drawPage } from './manga-canvas.ts'
import { hasWork, type Panel, type Project, projectOf } from './manga-model.ts'

const KEPT = 'xm-open-project'
const SAVE_AFTER = 600

export const state = { project: projectOf({}), page: 0, step: 1, isBusy: false, lastExportError: '' }
export const openPage = () => state.project.pages[state.page]

/** Of the open project, and how many of them the account has. */
let changes = 0
let savedChanges = 0
const isUnsaved = () => changes !== savedChanges
let isShown = false

export const redraw = () => document.dispatchEvent(new Event('xm:redraw'))

export function showToast(text: string, kind = 'success') {
  const toast = Object.assign(document.createElement('div'), { className: `xt-toast is-${kind}`, textContent: text })
  $('xt-toast-stack').append(toast)
  setTimeout(() => toast.remove(), 4000)
}

export function showFailure(sentence: string) {
  $('xt-mgc-status').textContent = sentence
  $('xt-mgc-status').classList.toggle('is-error', Boolean(sentence))
}

/** True when its main button closed it. */
export function openDialog(id: string) {
  const dialog = $<HTMLDialogElement>(id)
  dialog.returnValue = ''
  dialog.showModal()
  return new Promise<boolean>(resolve =>
    dialog.addEventListener('close', () => resolve(dialog.returnValue === 'yes'), { once: true }),
  )
}

export function isAgreed(question: string) {
  $('ps-question').textContent = question
  return openDialog('xt-mgc-confirm')
}

/** What waits for the large store, and the work on that. */
let large = ''
let keeping: Promise<void> | null = null
/** It had no room for the last one. */
let isFull = false

async function emptyLarge() {
  while (large) {
    const file = new Response(large)
    large = ''
    await caches
      .open(KEPT)
      .then(cache => cache.put('/', file))
      .then(
        () => (isFull = false),
        () => (isFull = true),
      )
  }
  keeping = null
}

/** Writing down a long comic takes longer than a key's press: then it waits for a pause in the typing. */
const PAUSE = 400
let isLong = false
let pause: number | undefined

function keepSoon() {
  clearTimeout(pause)
  if (isLong) pause = window.setTimeout(keepHere, PAUSE)
  else keepHere()
}

/** A few pages with pictures are too much for the page's small storage: it then notes only whose they are. */
export async function keepHere() {
  clearTimeout(pause)
  pause = undefined
  if (!isShown) return
  const { project, page } = state
  const text = JSON.stringify({ ...project, page, isSaved: !isUnsaved() })
  try {
    localStorage.setItem(KEPT, text)
    isLong = false
  } catch {
    isLong = true
    localStorage.setItem(KEPT, JSON.stringify({ id: project.id, cloudProjectId: project.cloudProjectId, page }))
    large = text
    keeping ??= emptyLarge()
    await keeping
  }
}

/** For those who rely on it. */
export async function flush() {
  await keepHere()
  if (isLong && isFull) throw new Error('There is no room for this comic.')
}

async function readKept() {
  const small = recordOf(parseJson(localStorage.getItem(KEPT) ?? ''))
  if (!small.id || small.pages) return small
  const file = await caches.open(KEPT).then(cache => cache.match('/'))
  const found = recordOf(parseJson((await file?.text()) ?? ''))
  return found.id === small.id ? found : small
}

addEventListener('beforeunload', event => {
  if (pause) keepHere()
  if (keeping && isUnsaved()) event.preventDefault()
})

interface Saved {
  ok: boolean
  success: boolean
  project_id?: number
  error?: string
}

const drawnSheets = new WeakMap<Panel[], { from: string; sheet: string }>()

/** Drawn only when the page has changed: all of a long comic's take seconds. */
async function sheetOf(project: Project, page: Panel[]) {
  const from = JSON.stringify([project.format, project.rightToLeft, page])
  const before = drawnSheets.get(page)
  if (before?.from === from) return before.sheet
  const sheet = (await drawPage(project, page)).toDataURL('image/jpeg', 0.8)
  drawnSheets.set(page, { from, sheet })
  return sheet
}

async function send(project: Project): Promise<Saved> {
  const upTo = changes
  const isOpen = () => project === state.project
  const say = (label: string) => {
    if (isOpen()) $('xt-mgc-cloud-save').textContent = label
  }
  say('Saving…')
  try {
    const sheets: string[] = []
    for (const page of [...project.pages]) sheets.push(await sheetOf(project, page))
    project.cloudProjectId = Number((await call('manga-project', { action: 'save', project, sheets })).project_id)
    if (isOpen()) {
      savedChanges = upTo
      keepHere()
    }
    say(isUnsaved() ? 'Save' : 'Saved')
    return { ok: true, success: true, project_id: project.cloudProjectId }
  } catch (error) {
    say('Save')
    const isOffline = error instanceof TypeError
    return { ok: false, success: false, error: isOffline ? 'Your account could not be reached.' : sentenceOf(error) }
  }
}

let timer: number | undefined
let lastSave: Promise<Saved> = Promise.resolve({ ok: true, success: true })

/** One after another, so that a new project gets one place in the account. */
export function saveToAccount() {
  clearTimeout(timer)
  const { project } = state
  lastSave = lastSave.then(() => send(project))
  return lastSave
}

export function changed() {
  // A press while the project is on its way is none of its changes.
  if (!isShown) return
  changes++
  state.project.changedAt = Date.now()
  keepSoon()
  redraw()
  $('xt-mgc-cloud-save').textContent = 'Save'
  clearTimeout(timer)
  if (hasWork(state.project)) timer = window.setTimeout(saveToAccount, SAVE_AFTER)
}

function show(project: Project, lastPage = 0) {
  const page = clamp(lastPage, 0, project.pages.length - 1)
  Object.assign(state, { project, page, step: project.pages[page].some(({ art }) => art) ? 3 : 1 })
  isShown = true
  savedChanges = changes
  keepHere()
  redraw()
}

/** Nothing of the open project would be lost, or the person lets it go. */
async function isFree() {
  while (hasWork(state.project) && isUnsaved())
    if (!(await saveToAccount()).ok)
      return isAgreed('The open project could not be saved to your account. Its last changes will be lost.')
  return true
}

export const busyMessage = () =>
  state.isBusy ? 'The studio is still working. Wait until it is done, or press Stop.' : ''

export async function replaceProject(project: Project) {
  if (state.isBusy) {
    showToast(busyMessage(), 'warning')
    return false
  }
  if (!(await isFree())) return false
  history.replaceState(null, '', location.pathname)
  showFailure('')
  show(project)
  return true
}

/** Null when the account has no such comic, or can't be reached. */
async function fromAccount(id: unknown) {
  const { project } = await fetch(`/api/manga-project.php?id=${id}`)
    .then(answer => answer.json())
    .catch(() => ({}))
  return project ? projectOf({ ...recordOf(project.data), cloudProjectId: project.id }) : null
}

/** What is kept here may be old: the page's storage forgets its last minutes when the browser dies. */
async function showKept() {
  const stored = await readKept()
  const kept = projectOf(stored.pages ? stored : { format: $('xtMangaCreator').dataset.studio })
  // The account may have it, and its number never have come.
  const id = stored.cloudProjectId || (hasWork(kept) && kept.id)
  const saved = id ? await fromAccount(id) : null
  const page = Number(stored.page) || 0
  if (saved && (!stored.pages || saved.changedAt > kept.changedAt)) return show(saved, page)
  show(kept, page)
  // The page was left before its last changes had reached the account.
  if (stored.isSaved === false) changed()
}

/** The one that the address names, else the last one, else a new one. */
export async function openFirstProject() {
  const asked = new URLSearchParams(location.search)
  const id = Number(asked.get('manga_project_id'))
  const stored = await readKept()
  const isOther = id > 0 && id !== stored.cloudProjectId
  if (!isOther || stored.isSaved === false) await showKept()
  if (isOther && (await isFree())) {
    const other = await fromAccount(id)
    if (other) show(other)
    else {
      await showKept()
      showFailure('This comic could not be opened. Reload the page (F5) to try again.')
    }
  }
  if (asked.has('new')) await replaceProject(projectOf({ format: $('xtMangaCreator').dataset.studio }))
}
