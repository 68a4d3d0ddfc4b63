// Small things that several of a book's tabs do.

import { type Attrs, type Child, h } from '../../../shell/kit/elements.ts'
import type { Queue } from '../frame/page-state.ts'
import { A } from '../kit/lib.ts'
import { countIs } from './header-words.ts'

/** Words to press inside a sentence. */
export const link = (words: Child, onclick: (event: MouseEvent) => unknown, attrs: Attrs = {}) =>
  h('button.link', { type: 'button', onclick, ...attrs }, words)

/** Makes an answer the page's queue, and shows it wherever it shows. Null, of a failure, keeps the old one. */
export function takeQueue(queue: Queue | null) {
  A.state.queue = queue ?? A.state.queue
  A.renderRail()
  A.project.onQueue()
}

export const readQueue = async () => takeQueue(await A.call('record.queue').catch(() => null))

/** For what was asked for in a pause: it waits until somebody ends that. */
export function tellPaused(chapters: number) {
  const run = async () => takeQueue(await A.try('record.resume'))
  A.toast(`${countIs(chapters, 'chapter')} in line: recording is paused.`, '', 9000, { label: 'Carry on', run })
}

/** The Voices tab, which says why the person is there. */
export function askForVoice() {
  A.state.needVoice = true
  A.project.goTab('voices')
}

/** Of the open book. */
export function openInStudio(cid: string | undefined) {
  A.state.studioChapter = cid
  A.project.goTab('studio')
}

/** Says nothing when the clipboard refuses. */
export const copy = (text: string, said = 'Copied.') =>
  navigator.clipboard.writeText(text).then(
    () => A.toast(said),
    () => {},
  )

/** One of a few ways, each with a line that explains it; those of one `group` exclude each other. */
export const optionCard = (group: string, title: string, text: string, checked: boolean, onchange: () => unknown) =>
  h(
    'label.option-card',
    h('input', { type: 'radio', name: group, checked, onchange }),
    h('b', title),
    ' ',
    h('small.dim', text),
  )
