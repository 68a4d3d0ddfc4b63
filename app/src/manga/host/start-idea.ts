// Starting a project from an idea with nothing but the studio's own controls. The planning waits for the person.

import { MANGA_STUDIO } from '../../main/core/link-policy.ts'
import { oneOf } from './given.ts'
import { called } from './page-scripts.ts'
import { kindOf, pathnameOf } from './studio-page.ts'

export const FORMATS = ['manga', 'comic', 'webtoon'] as const

export const LONGEST_IDEA = 20_000
export const LONGEST_TITLE = 200

export interface Started {
  /** 'switching': the studio goes to its other page, where the routine has to run again. */
  how: 'filled' | 'ready' | 'switching' | 'kept' | 'none'
  why?: 'studio' | 'new' | 'format' | 'switch' | 'brief' | 'box'
  /** The box has only the beginning of it. */
  isCut?: true
}

interface Options {
  title?: string
  /** Both were seen to on the other studio page. */
  noNew?: boolean
  noFormat?: boolean
  here?: string
  want?: string
}

/** On which of the two studio pages a format is made; either makes webtoons. */
export function plan(url: string, given: unknown) {
  const studio = MANGA_STUDIO.test(pathnameOf(url))
  const here = kindOf(url)
  const format = oneOf(FORMATS, given) ?? ''
  const want = format === 'comic' || format === 'manga' ? format : here
  return { studio, here, want, format, willSwitch: studio && want !== here }
}

const ROUTINE = `async (idea, format, { title, noNew, noFormat, here, want }) => {
  const STEP = 250
  const pause = (ms = STEP) => new Promise(resolve => setTimeout(resolve, ms))
  const none = why => ({ how: 'none', why })
  const byId = id => document.getElementById(id)
  const isShown = element =>
    Boolean(element && !element.hidden && (element.offsetWidth || element.offsetHeight || element.getClientRects().length))

  // Whatever goes wrong in the studio, the routine ends in a result.
  function attempt(work) {
    try {
      const made = work()
      if (made instanceof Promise) made.catch(() => {})
      return made
    } catch {}
  }

  async function waitFor(find, checks) {
    for (let check = 1; check < checks && !find(); check++) await pause()
    return find()
  }

  // The page may watch the box's own property: the setter of its kind is what typing uses.
  function type(box, text) {
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(box), 'value').set.call(box, text)
    for (const name of ['input', 'change']) box.dispatchEvent(new Event(name, { bubbles: true }))
  }

  const project = () => attempt(() => window.DUZavovUrorez.getProject())
  await waitFor(() => window.DUZavovUrorezBooted && project(), 100)
  if (!project()) return none('studio')
  const studio = window.DUZavovUrorez

  // What it is making belongs to the open project.
  if (!noNew && attempt(() => studio.generationBusyMessage())) return none('new')
  if (!noNew && attempt(() => studio.projectHasUserWork())) {
    if (typeof studio.startNewProject !== 'function') return none('new')
    const before = project().id
    const isNew = () => project() && project().id !== before
    attempt(() => studio.startNewProject({ skipFormat: true }))
    // The time that the person takes over the studio's question is not counted.
    for (let waited = 0; !isNew() && waited < 30000; await pause()) if (!isShown(byId('xt-mgc-confirm'))) waited += STEP
    if (!isNew()) return { how: 'kept' }
    await pause(350)
  }

  const applyFormat = () => attempt(() => window.XMSetupCheck.applyFormatToStudio(format, { force: true }))
  if (format && here !== want) {
    if (!window.XMSetupCheck?.applyFormatToStudio) return none('format')
    return { how: applyFormat() ? 'switching' : 'none', why: 'switch' }
  }
  if (format && !noFormat) applyFormat()

  const skip = document.querySelector('.xm-format-picker__skip')
  if (isShown(skip)) attempt(() => skip.click())
  if (!idea) return { how: 'ready' }

  if (!(await waitFor(() => window.XTMangaBrief?.open, 40))) return none('brief')
  const open = () => attempt(() => window.XTMangaBrief.open({ view: 'brief', text: idea, autoRead: false, welcome: true }))
  const findBox = () => byId('xt-brf-text')
  open()
  // On a page that has only just loaded, the window can miss the first call.
  if (!(await waitFor(findBox, 20))) open()
  const box = await waitFor(findBox, 21)
  if (!box) return none('box')

  const isEmpty = field => field && !String(field.value ?? '').trim()
  if (isEmpty(box)) attempt(() => type(box, idea))
  // Words of an earlier idea may stand there, and are not written over.
  const start = text => text.replace(/\\s+/g, '').slice(0, 40)
  if (!start(box.value).startsWith(start(idea))) return none('box')
  if (title && isEmpty(byId('xt-brf-title'))) attempt(() => type(byId('xt-brf-title'), title))
  attempt(() => {
    box.focus()
    box.setSelectionRange(box.value.length, box.value.length)
  })
  return { how: 'filled' }
}`

/** The routine's text for the studio page, which answers it with a `Started`. */
export const script = (idea: string, format: unknown, { title = '', noNew, noFormat, here = '', want = '' }: Options) =>
  called(ROUTINE, idea.slice(0, LONGEST_IDEA), oneOf(FORMATS, format) ?? '', {
    title: title.slice(0, LONGEST_TITLE),
    noNew: !!noNew,
    noFormat: !!noFormat,
    here,
    want,
  })
