// The open project: where it is kept, on this computer and in the account, and what the studio is doing with it.

import { parseJson } from '../../../src/common/json.ts'
import { recordOf } from '../../../src/common/values.ts'
import { $, call, sentenceOf } from './calls.ts'
import { drawPage } from './manga-canvas.ts'
import { hasWork, type Project, projectOf } from './manga-model.ts'

const KEPT = 'xm-open-project'
const SAVE_AFTER = 600

export const state = { project: projectOf({}), page: 0, step: 1, isBusy: false, lastExportError: '' }
export const openPage = () => state.project.pages[state.page]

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

/** A project too big for the page's storage still goes to the account. */
export function keepHere() {
  try {
    localStorage.setItem(KEPT, JSON.stringify(state.project))
  } catch {
    localStorage.removeItem(KEPT)
  }
}

interface Saved {
  ok: boolean
  success: boolean
  project_id?: number
  error?: string
}

async function send(project: Project): Promise<Saved> {
  try {
    const drawn = await Promise.all(project.pages.map(page => drawPage(project, page)))
    const sheets = drawn.map(canvas => canvas.toDataURL('image/jpeg', 0.8))
    project.cloudProjectId = Number((await call('manga-project', { action: 'save', project, sheets })).project_id)
    keepHere()
    $('xt-mgc-cloud-save').textContent = 'Saved'
    return { ok: true, success: true, project_id: project.cloudProjectId }
  } catch (error) {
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
  keepHere()
  redraw()
  $('xt-mgc-cloud-save').textContent = 'Save'
  clearTimeout(timer)
  if (hasWork(state.project)) timer = window.setTimeout(saveToAccount, SAVE_AFTER)
}

function show(project: Project) {
  Object.assign(state, { project, page: 0, step: project.pages[0].some(({ art }) => art) ? 3 : 1 })
  keepHere()
  redraw()
}

export const busyMessage = () =>
  state.isBusy ? 'The studio is still working. Wait until it is done, or press Stop.' : ''

/** Once the open one is safe, or the person has let it go. */
export async function replaceProject(project: Project) {
  if (state.isBusy) {
    showToast(busyMessage(), 'warning')
    return false
  }
  const isSafe = !hasWork(state.project) || (await saveToAccount()).ok
  if (
    !isSafe &&
    !(await isAgreed('The open project could not be saved to your account. Its last changes will be lost.'))
  )
    return false
  history.replaceState(null, '', location.pathname)
  showFailure('')
  show(project)
  return true
}

/** The one that the address names, else the last one, else a new one. */
export async function openFirstProject() {
  const asked = new URLSearchParams(location.search)
  const id = Number(asked.get('manga_project_id'))
  const fresh = { format: $('xtMangaCreator').dataset.studio }
  const kept = projectOf(parseJson(localStorage.getItem(KEPT) ?? '') ?? fresh)
  if (id && id !== kept.cloudProjectId) {
    const { project } = await (await fetch(`/api/manga-project.php?id=${id}`)).json()
    if (project) return show(projectOf({ ...recordOf(project.data), cloudProjectId: id }))
    showFailure('This comic was not found.')
  }
  show(kept)
  if (asked.has('new')) await replaceProject(projectOf(fresh))
}
