// What the suite's frame is told of the place shown: it marks it, names it, and keeps the way back.

import { A } from '../kit/lib.ts'
import { windowsOpen } from '../kit/windows.ts'
import type { ProjectTab, Route } from './page-state.ts'

export interface Place {
  route: Route
  /** The book's; '' for any other place. */
  id: string
  tab: ProjectTab
  title: string
}

const TITLES = { library: 'My audiobooks', voices: 'Voices', queue: 'Recording', prepare: 'New audiobook' }

/** Before start-up has finished, no place is reported. `asked` is the last one that the frame asked for. */
export const life = { started: false, drawn: false, asked: 0 }

/** The book that was shown is not there any more: no way may lead back to it. */
let isGone = false
export const bookIsGone = () => void (isGone = true)

let lastReport = ''

function bookTitle(id: string) {
  const { project, recent } = A.state
  const title = project?.id === id ? project.data.title : recent.find(book => book.id === id)?.title
  return title || 'Audiobook'
}

export function placeShown(): Place {
  const { route, projectId, projectTab: tab } = A.state
  return route === 'project'
    ? { route, id: projectId, tab, title: bookTitle(projectId) }
    : { route, id: '', tab, title: TITLES[route] }
}

/** Says nothing when the suite knows it already. */
export function tellPlace() {
  if (!life.started) return
  const { route, id, tab, title } = placeShown()
  const place = { route, arg: id, tab: id && tab, title, asked: life.asked, covered: windowsOpen() }
  const report = JSON.stringify(place)
  if (report === lastReport) return
  lastReport = report
  A.call('app.route', isGone ? { ...place, instead: true } : place).catch(() => {})
  isGone = false
}

/** The frame waits for the place that comes next. One that was loaded anew counts its wishes from the first again. */
export function answerTo(asked: number) {
  life.asked = asked
  lastReport = ''
}

/** The suite may know another one by now, or none: this one always goes. */
export function tellPlaceAnew() {
  lastReport = ''
  tellPlace()
}
