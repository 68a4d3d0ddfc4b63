// The suite's look over the site's pages, in before their first paint.

import { isRecord } from '../../common/values.ts'
import { layered, withRoot } from '../../write/page.ts'
import type { Boot } from '../host/channels.ts'
import { hear } from './host.ts'
import { byId, el } from './kit.ts'
import { build } from './start.ts'

const FRAME = 'xt-app-shell-css'

type Look = Pick<Boot, 'css' | 'own' | 'dark'>

let look: Look = { css: '', own: '', dark: true }

const sheet = (id: string, css: string) => (css && !byId(id) ? el('style', { id }, layered(css)) : null)

function paintTheme(root: HTMLElement) {
  const theme = look.dark ? 'dark' : 'light'
  root.setAttribute('data-xt-theme', theme)
  root.setAttribute('data-coreui-theme', theme)
  root.style.colorScheme = theme
}

export function mark(root: HTMLElement) {
  root.classList.add('xt-app', `xt-app-${build}`, 'qf-app')
  paintTheme(root)
  const frame = sheet(FRAME, look.css)
  if (frame) root.prepend(frame)
  const own = sheet('qf-manga-css', look.own)
  if (!own) return
  const first = byId(FRAME)
  if (first) first.after(own)
  else root.prepend(own)
}

export function dress(given: Look) {
  look = given
  withRoot(mark)
  hear('xt:theme', payload => {
    look.dark = isRecord(payload) ? Boolean(payload.dark) : payload !== 'light'
    if (document.documentElement) paintTheme(document.documentElement)
  })
}
