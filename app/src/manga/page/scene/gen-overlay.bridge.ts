// The scene that plays while the studio makes something: a short loop in the medium being made, and the studio's words.

import { make } from '../../../write/page.ts'
import card from './card.css' with { type: 'text' }
import comic from './comic.css' with { type: 'text' }
import { ENTRANCES } from './entrances.ts'
import kinds from './kinds.css' with { type: 'text' }
import manga from './manga.css' with { type: 'text' }
import { stageFor } from './stages.ts'
import { type Kind, type Medium, SCENE, type Scene, type SceneOptions } from './types.ts'
import webtoon from './webtoon.css' with { type: 'text' }

const STYLE = 'xt-app-gen-style'
const MEDIA = { manga: 'Manga', comic: 'Comic', webtoon: 'Webtoon' }
const KINDS = { art: 'Drawing', text: 'Writing', export: 'Exporting' }
const NARROWEST = 160

const isMedium = (mode: unknown): mode is Medium => Object.hasOwn(MEDIA, String(mode))
const isKind = (kind: unknown): kind is Kind => Object.hasOwn(KINDS, String(kind))

function addStyle() {
  if (document.getElementById(STYLE)) return
  const parent = document.head ?? document.documentElement
  parent.append(make('style', { id: STYLE }, [card, manga, comic, webtoon, kinds, ...ENTRANCES].join('\n')))
}

function mount(host: HTMLElement, opts: SceneOptions = {}): Scene {
  addStyle()
  let medium = isMedium(opts.mode) ? opts.mode : 'comic'
  let kind = isKind(opts.kind) ? opts.kind : 'art'
  let isEnded = false

  const stage = make('div', { class: 'xg-stage', 'aria-hidden': 'true' })
  const chip = make('span', { class: 'xg-chip' })
  const message = make('span', { class: 'xg-message' })
  const footer = make('div', { class: 'xg-footer' }, chip, message, make('div', { class: 'xg-bar' }))
  const box = make('div', { class: 'xg-card' }, stage, footer)
  const el = make('div', { class: SCENE, role: 'status', 'aria-live': 'polite' }, box)

  function draw() {
    Object.assign(stage.dataset, { mode: medium, kind })
    stage.replaceChildren(...stageFor(medium, kind))
    chip.textContent = `${MEDIA[medium]} · ${KINDS[kind]}`
  }

  function setMessage(text?: string) {
    message.textContent = text || 'Working…'
  }

  function sizeCard() {
    const { clientWidth: width, clientHeight: height } = host
    if (!width || !height) return
    const isSmall = el.classList.toggle('is-small', width < 560 || height < 360)
    const share = isSmall ? 0.94 : 0.9
    const room = height * share - (footer.offsetHeight || (isSmall ? 44 : 56))
    box.style.width = `${Math.max(NARROWEST, Math.floor(Math.min(width * share, (room * 16) / 9)))}px`
  }

  const pauseWhileHidden = () => el.classList.toggle('is-paused', document.hidden)

  function destroy() {
    if (isEnded) return
    isEnded = true
    sizes.disconnect()
    clearInterval(check)
    document.removeEventListener('visibilitychange', pauseWhileHidden)
    el.remove()
  }

  draw()
  setMessage(opts.message)
  pauseWhileHidden()
  host.append(el)
  sizeCard()
  const sizes = new ResizeObserver(sizeCard)
  sizes.observe(host)
  document.addEventListener('visibilitychange', pauseWhileHidden)
  // The page may take the scene away without a word.
  const check = setInterval(() => el.isConnected || destroy(), 1000)

  return {
    el,
    setMessage,
    setMode(next) {
      if (isEnded || !isMedium(next) || next === medium) return
      medium = next
      draw()
    },
    setKind(next) {
      if (isEnded || !isKind(next) || next === kind) return
      kind = next
      draw()
    },
    destroy,
  }
}

globalThis.XTGenOverlay = { mount }
