import type { KeyPress } from '../../own-pages/messages.ts'
import type { MenuRow, Scene } from '../protocol.ts'
import { byId, h } from './dom.ts'
import { focusKeys } from './focus.ts'
import type { Link } from './link.ts'
import { beginsWith, closeMenu, openMenu } from './menus.ts'

/** Alt held longer than this shows the bar only while it is down. */
const TAP = 350

const LEAVES = new Set(['Escape', 'Alt', 'F10', 'Tab'])

/** The application's menu above the window that fills the page: always there, or when Alt asks for it. */
export function menuBar(link: Link) {
  const bar = h('nav', { class: 'menu-bar', role: 'menubar', hidden: true })
  document.body.prepend(bar)
  let rows: MenuRow[] = []
  let mode: 'none' | 'always' | 'alt' = 'none'
  let open: number | null = null
  let altSince = 0

  const titles = () => [...bar.children] as HTMLElement[]
  const show = (on: boolean) => {
    bar.hidden = mode === 'none' || !(on || mode === 'always')
  }

  function openTitle(at: number, withKeys: boolean) {
    const row = rows[at]
    if (!row || !('items' in row)) return
    const title = titles()[at]
    const layer = openMenu(
      row.items,
      title.getBoundingClientRect(),
      {
        choose: id => link.send({ type: 'menu', item: id }),
        closed() {
          open = null
          title.setAttribute('aria-expanded', 'false')
          // Not while its neighbour takes its place, nor when the keys are in the bar again by then.
          setTimeout(() => open === null && !bar.contains(document.activeElement) && show(false))
        },
        beside: step => openTitle((at + step + rows.length) % rows.length, true),
      },
      withKeys,
    )
    open = at
    title.setAttribute('aria-expanded', 'true')
    layer.addEventListener('mousemove', event => {
      const under = titles().findIndex(other => {
        const { left, right, top, bottom } = other.getBoundingClientRect()
        return event.clientX >= left && event.clientX < right && event.clientY >= top && event.clientY < bottom
      })
      if (under >= 0 && under !== open) openTitle(under, false)
    })
  }

  function draw() {
    bar.replaceChildren(
      ...rows.map((row, at) => {
        const title = h('button', { class: 'menu-title', type: 'button' }, 'label' in row ? row.label : '')
        title.setAttribute('role', 'menuitem')
        title.setAttribute('aria-haspopup', 'menu')
        title.tabIndex = -1
        title.addEventListener('mousedown', event => {
          event.preventDefault()
          openTitle(at, false)
        })
        title.addEventListener('click', event => event.detail === 0 && openTitle(at, true))
        return title
      }),
    )
  }

  bar.addEventListener('keydown', event => {
    const { key } = event
    const all = titles()
    const at = all.indexOf(document.activeElement as HTMLElement)
    const step = { ArrowRight: 1, ArrowLeft: -1 }[key]
    const named = [...all.slice(at + 1), ...all.slice(0, at + 1)].find(title => beginsWith(title, key))
    if (step) all[(at + step + rows.length) % rows.length]?.focus()
    else if (key === 'ArrowDown' || key === 'ArrowUp') openTitle(at, true)
    else if (LEAVES.has(key)) {
      show(false)
      focusKeys()
    } else if (named) openTitle(all.indexOf(named), true)
    else return
    event.preventDefault()
    event.stopPropagation()
  })

  const toggle = () => {
    show(true)
    titles()[0]?.focus()
  }

  function keydown({ key, shiftKey, repeat }: KeyPress) {
    if (key === 'F10' && !shiftKey && rows.length && mode !== 'none') return toggle()
    if (key !== 'Alt') altSince = 0
    else if (!repeat) altSince = performance.now()
    else if (altSince && performance.now() - altSince > TAP) show(true)
  }

  function keyup({ key }: KeyPress) {
    if (key !== 'Alt' || mode === 'none') return
    const isTap = altSince > 0 && performance.now() - altSince <= TAP
    altSince = 0
    if (isTap && bar.hidden) toggle()
    else if (open === null) show(false)
  }

  function pressed() {
    altSince = 0
    if (open === null) show(false)
  }

  // On the desk stand the elements of a page that is gone through by keys.
  for (const place of ['keys', 'desk']) {
    byId(place).addEventListener('keydown', keydown)
    byId(place).addEventListener('keyup', keyup)
  }
  byId('desk').addEventListener('mousedown', pressed)

  return {
    /** For what happens in a frame, which this page doesn't hear by itself. */
    keydown,
    keyup,
    pressed,
    update({ menu, windows }: Scene) {
      const now = windows.find(window => window.fills)?.menuBar ?? 'none'
      if (JSON.stringify(menu) !== JSON.stringify(rows)) {
        closeMenu()
        rows = menu.filter(row => 'items' in row)
        draw()
      }
      if (now === mode && rows.length) return
      mode = rows.length ? now : 'none'
      bar.classList.toggle('floating', mode === 'alt')
      show(false)
    },
  }
}
