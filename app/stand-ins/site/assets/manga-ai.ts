// Planning a page and drawing its panels: on this computer when the person chose so, else by the site.

import { objectInAnswer } from '../../../src/common/files/json.ts'
import { stringOf } from '../../../src/common/values.ts'
import type { LocalAiFailure, PanelProgress } from '../../../src/manga/host/channels.ts'
import { $, call, sentenceOf } from './calls.ts'
import { boxesOf, fitted } from './manga-canvas.ts'
import { pageOf } from './manga-model.ts'
import { changed, openPage, redraw, showFailure, state } from './manga-state.ts'
import { suite } from './manga-suite.ts'

const PLANNER =
  'You plan one page of a comic from its author’s idea. Answer with JSON only: {"title": "…", "panels": [{"scene": "what is seen", "line": "what is said"}]}, with four panels.'

let isStopped = false
let doing = ''

const localAi = async () => ((await suite?.localAi.state())?.route === 'local' ? suite?.localAi : undefined)

export function say(message: string) {
  doing = message
  $('xt-mgc-gen-overlay-msg').textContent = `${message}…`
}

function made<Result extends { ok: true }>(result: Result | LocalAiFailure) {
  if (result.ok) return result
  isStopped ||= Boolean(result.cancelled)
  throw new Error(result.error)
}

/** Under the busy overlay, one job at a time. */
export async function whileBusy(message: string, job: () => Promise<void>) {
  if (state.isBusy) return
  const setBusy = (isBusy: boolean) => {
    state.isBusy = isBusy
    $('xt-mgc-gen-overlay').hidden = !isBusy
    suite?.keepAwake(isBusy)
    suite?.progress(isBusy ? 2 : -1)
    redraw()
  }
  const before = document.activeElement as HTMLElement
  isStopped = false
  showFailure('')
  $('xt-mgc-export-ready-banner').hidden = true
  say(message)
  setBusy(true)
  await job().catch(error => isStopped || showFailure(sentenceOf(error)))
  setBusy(false)
  // What was pressed lost the keys when it was disabled.
  const isCovered = document.querySelector('[aria-modal="true"]:not([hidden])')
  for (const place of [before, $('ps-next')]) if (!isCovered && document.activeElement === document.body) place.focus()
}

/** Ends the work that the person has stopped. */
export function checkStop() {
  if (isStopped) throw new Error('Stopped.')
}

export function stop() {
  isStopped = true
  suite?.localAi.stop()
}

async function askWriter(idea: string) {
  const messages = [
    { role: 'system', content: PLANNER, images: [] },
    { role: 'user', content: `Idea: ${idea}`, images: [] },
  ]
  const local = await localAi()
  if (local) return made(await local.chat({ messages, json: true })).text
  return stringOf((await call('public-tool-manga-script', { action: 'plan', messages })).text)
}

/** On the open page if that is empty, else on one of its own after it: what was drawn stays. */
export function planPage(idea: string, title: string) {
  const { project } = state
  const open = openPage()
  return whileBusy('Planning the page', async () => {
    const plan = objectInAnswer(await askWriter(idea))
    if (isStopped) return
    if (!plan?.panels) throw new Error('The plan could not be read. Try again, or write the panels yourself.')
    project.title ||= title || stringOf(plan.title)
    const isFree = !open.some(({ scene, line, art }) => scene || line || art)
    const page = project.pages.indexOf(open) + (isFree ? 0 : 1)
    project.pages.splice(page, isFree ? 1 : 0, pageOf(plan.panels))
    Object.assign(state, { page, step: 1 })
    changed()
  })
}

async function askPainter(scene: string, isWide: boolean) {
  const panel = { scene, format: state.project.format }
  const local = await localAi()
  if (!local) return stringOf((await call('public-tool-manga', { action: 'draw', ...panel })).image)
  const { prompt, short_prompt } = await call('public-tool-manga', { action: 'local_prompt', ...panel })
  checkStop()
  const request = { prompt: stringOf(prompt), shortPrompt: stringOf(short_prompt), aspect: isWide ? '16:9' : '1:1' }
  return made(await local.generate(request)).dataUrl
}

export const undrawn = () => openPage().filter(({ scene, art }) => scene && !art)

/** The panels that are still to draw, with the one in hand, and the seconds that one takes here; 0 when not known. */
let drawing = { left: 0, usual: 0 }

async function usualSeconds() {
  const { models = [], active } = (await suite?.localAi.state()) ?? {}
  return models.find(({ id }) => id === active)?.secondsPerPanel ?? 0
}

function sayProgress({ completed, total, seconds }: PanelProgress) {
  if (!total) return
  const left = drawing.usual * drawing.left - Math.min(seconds, drawing.usual)
  const step = completed ? ` · step ${completed} of ${total}` : ''
  const time = left < 90 ? `${Math.round(left)} s` : `${Math.round(left / 60)} min`
  $('xt-mgc-gen-overlay-msg').textContent = `${doing}${left < 5 ? step : ` · about ${time} left`}`
}

export function drawPanels(panels = undrawn()) {
  const [page, boxes] = [openPage(), boxesOf(state.project)]
  state.step = 2
  return whileBusy('Drawing', async () => {
    for (const [n, panel] of panels.entries()) {
      if (isStopped) return
      say(`Drawing panel ${n + 1} of ${panels.length}`)
      suite?.progress(n / panels.length)
      drawing = { left: panels.length - n, usual: await usualSeconds() }
      const box = boxes[page.indexOf(panel)]
      const art = await fitted(await askPainter(panel.scene, box[2] > box[3] * 1.3), box)
      Object.assign(panel, { art, earlier: panel.art })
      changed()
    }
    suite?.notify('The page is drawn', state.project.title)
  })
}

async function nameAi() {
  const online = localStorage.getItem('xm-ai-route') === 'own' ? 'Your own key' : 'Xandrel AI'
  $('ps-ai-mode').textContent = (await localAi()) ? 'Local AI' : online
}

export function followAi() {
  nameAi()
  document.addEventListener('xm:ai-route', nameAi)
  suite?.localAi.onChange(nameAi)
  suite?.localAi.onProgress(sayProgress)
}
