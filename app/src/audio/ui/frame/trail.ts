// The places that Back returns through, and what the suite's top bar and sidebar are told of them.

import type { ShellPlace } from '../../host/table.ts'
import { A } from '../kit/lib.ts'
import type { ProjectTab, Route } from './page-state.ts'

export interface Place {
  route: Route
  /** The book's; '' for any other place. */
  id: string
  tab: ProjectTab
  title: string
}

/** The suite's screen that the studio was opened from. */
export interface Outside {
  from: ShellPlace
  title: string
}

const MOST_STEPS = 60

const TITLES = { library: 'My audiobooks', voices: 'Voices', queue: 'Recording', prepare: 'New audiobook' }

/** Oldest first. */
export const trail: (Place | Outside)[] = []

/** Before start-up has finished, moves are neither steps nor reported. */
export const life = { started: false, drawn: false }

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

/** Another tab of a book is the same place. */
export const samePlace = (one: Place, other: Place) => one.route === other.route && one.id === other.id

/** Says nothing when the suite knows it already. */
export function tellRoute() {
  if (!life.started) return
  const { route, id, title } = placeShown()
  const report = { route, arg: id, title, canBack: trail.length > 0, backTitle: trail.at(-1)?.title ?? '' }
  if (JSON.stringify(report) === lastReport) return
  lastReport = JSON.stringify(report)
  A.call('app.route', report).catch(() => {})
}

/** The suite may have shown something else meanwhile, so this one always goes. */
export function tellRouteAnew() {
  lastReport = ''
  tellRoute()
}

export function step(left: Place) {
  const last = trail.at(-1)
  if (left.route !== 'prepare') trail.push(left)
  // Back never leads to a book being prepared: the Library does. And Cancel has led to the place before it already.
  else if (last && 'route' in last && samePlace(last, placeShown())) trail.pop()
  trail.splice(0, trail.length - MOST_STEPS)
  tellRouteAnew()
}
