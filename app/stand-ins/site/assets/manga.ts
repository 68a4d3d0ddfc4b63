// The studio's page: its controls, and the objects by which the desktop app works it.

import { clamp } from '../../../src/common/values.ts'
import { $ } from './calls.ts'
import { drawPanels, followAi, planPage, stop, undrawn } from './manga-ai.ts'
import { drawPage } from './manga-canvas.ts'
import { EXPORTS, openFile, saveFile } from './manga-files.ts'
import { FORMATS, hasWork, type Panel, pageOf, projectOf } from './manga-model.ts'
import {
  busyMessage,
  changed,
  flush,
  isAgreed,
  keepHere,
  openDialog,
  openFirstProject,
  openPage,
  redraw,
  replaceProject,
  saveToAccount,
  showToast,
  state,
} from './manga-state.ts'
import { suite } from './manga-suite.ts'

const root = $('xtMangaCreator')
const field = (id: string) => $<HTMLInputElement>(id)
const all = (selector: string) => [...root.querySelectorAll<HTMLElement>(selector)]

const isIdle = () => {
  if (state.isBusy) showToast(busyMessage(), 'warning')
  return !state.isBusy
}

async function openBrief({ text = '' } = {}) {
  if (!isIdle()) return
  if ($<HTMLDialogElement>('xt-brf').open) return
  field('xt-brf-text').value = text
  field('xt-brf-title').value = ''
  if (await openDialog('xt-brf')) planPage(field('xt-brf-text').value, field('xt-brf-title').value)
}

async function openExport() {
  if (!isIdle() || !(await openDialog('ps-export'))) return
  const kind = root.querySelector<HTMLInputElement>('[name="kind"]:checked')!.value
  EXPORTS[kind as keyof typeof EXPORTS]()
}

function go(where: Partial<Pick<typeof state, 'page' | 'step'>>) {
  Object.assign(state, where)
  redraw()
}

function nextStep(): [label: string, run: () => unknown] {
  if (!openPage().some(({ scene }) => scene)) return ['Start from an idea', openBrief]
  if (undrawn().length) return ['Draw the panels', () => drawPanels()]
  return state.step < 3 ? ['Letter the page', () => go({ step: 3 })] : ['Export…', openExport]
}

function panelField(panel: Panel, n: number) {
  const what = state.step === 3 ? 'line' : 'scene'
  const label = Object.assign(document.createElement('label'), { textContent: `Panel ${n + 1}` })
  const placeholder = what === 'line' ? 'What is said' : 'What is seen'
  const box = Object.assign(document.createElement('textarea'), {
    rows: 3,
    dir: 'auto',
    value: panel[what],
    placeholder,
  })
  box.classList.toggle('xt-mgc-dialogue-text-field', what === 'line')
  box.addEventListener('input', () => {
    panel[what] = box.value
    changed()
  })
  label.append(box)
  const button = (textContent: string, ariaLabel: string, pressed: () => unknown) => {
    const className = 'btn btn-xt-ghost btn-sm'
    const made = Object.assign(document.createElement('button'), { type: 'button', className, textContent, ariaLabel })
    made.addEventListener('click', pressed)
    return made
  }
  const earlier = button('Earlier picture', `Earlier picture of panel ${n + 1}`, () => {
    Object.assign(panel, { art: panel.earlier, earlier: panel.art })
    changed()
  })
  const again = button('Draw again', `Draw panel ${n + 1} again`, () => drawPanels([panel]))
  const buttons = Object.assign(document.createElement('div'), { className: 'ps-again' })
  buttons.append(earlier, again)
  return [label, buttons]
}

let listed = { panels: [] as Panel[], step: 0 }
let drawing = 0

async function draw() {
  const { project, page, step, isBusy } = state
  const panels = openPage()
  for (const n of [1, 2, 3]) root.classList.toggle(`is-wf-step-${n}`, n === step)
  for (const tab of all('[data-step]')) tab.ariaSelected = String(Number(tab.dataset.step) === step)
  for (const option of all('.ps-style__opt'))
    option.ariaPressed = String(option.classList.toggle('is-active', option.dataset.format === project.format))
  if (field('ps-dc-title').value !== project.title) field('ps-dc-title').value = project.title
  field('ps-backwards').checked = project.rightToLeft
  $('ps-page').textContent = `Page ${page + 1} of ${project.pages.length}`
  field('xt-mgc-prev-page').disabled = page === 0
  field('xt-mgc-next-page').disabled = page === project.pages.length - 1
  field('xt-mgc-del-page').disabled = isBusy || project.pages.length === 1
  Object.assign($('ps-next'), { textContent: nextStep()[0], disabled: isBusy })
  if (listed.panels !== panels || listed.step !== step) $('ps-panels').replaceChildren(...panels.flatMap(panelField))
  listed = { panels, step }
  for (const [n, buttons] of all('.ps-again').entries()) {
    buttons.hidden = step !== 2 || !panels[n].art
    const [earlier, again] = buttons.querySelectorAll('button')
    Object.assign(earlier, { hidden: !panels[n].earlier, disabled: isBusy })
    again.disabled = isBusy
  }

  const turn = ++drawing
  const drawn = await drawPage(project, panels, { lettered: step === 3 })
  if (turn !== drawing) return
  const canvas = Object.assign($<HTMLCanvasElement>('ps-canvas'), { width: drawn.width, height: drawn.height })
  canvas.getContext('2d')!.drawImage(drawn, 0, 0)
}

/** Manga and comics have a studio page each; a webtoon is made on either. */
function applyFormat(given: unknown) {
  const format = FORMATS.find(name => name === given)
  if (!format) return false
  if (format !== state.project.format) {
    if (!isIdle()) return false
    Object.assign(state.project, { format, rightToLeft: format === 'manga' })
    changed()
  }
  if (format !== 'webtoon' && format !== root.dataset.studio)
    keepHere().then(() => location.assign(format === 'comic' ? '/tools/ai-comic-studio' : '/tools/ai-manga-generator'))
  return true
}

const startNewProject = () => replaceProject(projectOf({ format: root.dataset.studio }))

function addPage(panels?: Panel[]) {
  state.project.pages.splice(++state.page, 0, pageOf(panels))
  // An empty one has no pictures to letter yet.
  if (!panels) state.step = 1
  changed()
}

async function deletePage() {
  if (field('ps-asks').checked && !(await isAgreed('This page and its pictures will be deleted.'))) return
  const { pages } = state.project
  pages.splice(state.page, 1)
  // The next one takes its place, so that a second press deletes no page before it.
  state.page = Math.min(state.page, pages.length - 1)
  changed()
}

let zoom = 1
/** What is in the middle stays there. */
function zoomTo(level: number) {
  const stage = $('xt-mgc-canvas-stage')
  const middle = () => [stage.scrollLeft + stage.clientWidth / 2, stage.scrollTop + stage.clientHeight / 2]
  const [x, y] = [middle()[0] / stage.scrollWidth, middle()[1] / stage.scrollHeight]
  zoom = clamp(level, 0.5, 4)
  $('ps-canvas').style.setProperty('--zoom', String(zoom))
  const [nowX, nowY] = middle()
  stage.scrollBy(x * stage.scrollWidth - nowX, y * stage.scrollHeight - nowY)
}

async function save() {
  const { error } = await saveToAccount()
  showToast(error ?? 'Saved to your account.', error ? 'warning' : 'success')
}

const PRESSES: Record<string, () => unknown> = {
  'ps-next': () => nextStep()[1](),
  'ps-idea': openBrief,
  'ps-download-xmanga': saveFile,
  'ps-dc-settings-item': () => openDialog('ps-settings'),
  'ps-your-manga': () => location.assign('/manga-dashboard.php'),
  'ps-dismiss': () => $('xt-mgc-export-ready-banner').toggleAttribute('hidden', true),
  'xt-mgc-new-project': startNewProject,
  'xt-mgc-export-wizard': openExport,
  'xt-mgc-gen-cancel': stop,
  'xt-mgc-cloud-save': save,
  'xt-mgc-prev-page': () => go({ page: state.page - 1 }),
  'xt-mgc-next-page': () => go({ page: state.page + 1 }),
  'xt-mgc-add-page': addPage,
  'xt-mgc-dup-page': () => addPage(openPage()),
  'xt-mgc-del-page': deletePage,
  'xt-mgc-zoom-in': () => zoomTo(zoom * 1.25),
  'xt-mgc-zoom-out': () => zoomTo(zoom / 1.25),
  'xt-mgc-fit-canvas': () => zoomTo(1),
}

/** A quick hand turns several pages, or zooms by several steps. */
const OFTEN = /^xt-mgc-(?:prev|next|zoom)/

function wireControls() {
  for (const [id, pressed] of Object.entries(PRESSES)) {
    // Whether a press was heard, and the one before it: a double click presses once, but a disabled button hears none.
    let heard = [false, false]
    $(id).addEventListener('pointerdown', () => (heard = [false, heard[0]]))
    $(id).addEventListener('click', ({ detail }) => {
      heard[0] = true
      if (detail !== 2 || !heard[1] || OFTEN.test(id)) pressed()
    })
  }
  for (const tab of all('[data-step]')) tab.addEventListener('click', () => go({ step: Number(tab.dataset.step) }))
  for (const option of all('.ps-style__opt')) option.addEventListener('click', () => applyFormat(option.dataset.format))
  document.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element && target.closest('summary'))) root.querySelector('details')!.open = false
  })
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') root.querySelector('details')!.open = false
  })
  for (const id of ['ps-dc-title', 'ps-backwards'])
    $(id).addEventListener('input', () => {
      Object.assign(state.project, { title: field('ps-dc-title').value, rightToLeft: field('ps-backwards').checked })
      changed()
    })
  field('ps-asks').checked = localStorage.getItem('xm-asks') !== 'false'
  $('ps-asks').addEventListener('input', () => localStorage.setItem('xm-asks', String(field('ps-asks').checked)))
  document.addEventListener('xm-open-settings', () => openDialog('ps-options'))
  document.addEventListener('xm:redraw', draw)
}

Object.assign(window, {
  DUZavovUrorez: {
    getProject: () => state.project,
    getUiState: () => state,
    projectHasUserWork: () => hasWork(state.project),
    startNewProject,
    flushProjectSave: flush,
    generationBusyMessage: busyMessage,
  },
  XMSetupCheck: { applyFormatToStudio: applyFormat },
  XTMangaBrief: { open: (options: { text?: string }) => void openBrief(options) },
  XTMangaLazy: { ensureExport: async () => {} },
  XTMangaExport: { exportSocialCrop: EXPORTS.social },
  XTMangaCloudSave: saveToAccount,
  showToast,
})

const asked = new URLSearchParams(location.search)
wireControls()
followAi()
Promise.all([openFirstProject(), document.fonts.load('500 24px Inter')]).then(() => {
  redraw()
  Object.assign(window, { DUZavovUrorezBooted: true })
  for (const what of ['together', 'publish']) if (asked.has(what)) openDialog(`ps-${what}`)
  let opening: Promise<unknown> = Promise.resolve()
  suite?.onOpenFile(file => {
    opening = opening.then(() => openFile(file))
  })
})
