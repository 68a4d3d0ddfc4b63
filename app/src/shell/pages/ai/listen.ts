// Narrator voices can be heard before they are downloaded. The player outlives the rows, which are drawn again and again.

import type { Clip, ModelRow } from '../../../main/ai/types.ts'
import { h, icon } from '../../kit/elements.ts'
import { toast } from '../../kit/overlays.ts'
import { mediaAddress } from '../../kit/own-page.ts'
import { pick } from '../../kit/rows.ts'

/** Stepping through a list plays only the entry that the person stops on. */
const SETTLE_MS = 350

type Entry = Clip & { about?: string }

function entriesOf({ demos = [], voices = [] }: ModelRow) {
  const scenes: Entry[] = demos.map(demo => ({ ...demo, id: `demo:${demo.id}` }))
  const speakers: Entry[] = voices.map(voice => ({
    ...voice,
    id: `voice:${voice.id}`,
    label: [voice.label, voice.sub].filter(Boolean).join(' · '),
  }))
  return { scenes, speakers, all: [...scenes, ...speakers] }
}

const optionGroup = (label: string, entries: Entry[]) =>
  entries.length > 0 &&
  h(
    'optgroup',
    { label },
    entries.map(entry => h('option', { value: entry.id }, entry.label)),
  )

/** One clip at a time. */
export function clipPlayer() {
  /** By row: the entry last chosen, and the Play button as it was last drawn. */
  const chosen = new Map<string, string>()
  const buttons = new Map<string, HTMLButtonElement>()
  let playing: { rowId: string; sound: HTMLAudioElement } | null = null
  let settling: ReturnType<typeof setTimeout> | undefined

  function paint(rowId: string) {
    const isOn = playing?.rowId === rowId
    const button = buttons.get(rowId)
    button?.setAttribute('aria-pressed', String(isOn))
    button?.replaceChildren(icon(isOn ? 'square:fill' : 'play:fill'), h('span', isOn ? 'Stop' : 'Play'))
  }

  function stop() {
    clearTimeout(settling)
    if (!playing) return
    const { rowId, sound } = playing
    playing = null
    sound.pause()
    sound.removeAttribute('src')
    sound.load()
    paint(rowId)
  }

  function play(rowId: string, url: string) {
    stop()
    const sound = new Audio(mediaAddress(url))
    const isCurrent = () => playing?.sound === sound
    const failed = () => {
      if (!isCurrent()) return
      stop()
      toast('That sample couldn’t be played.')
    }
    sound.addEventListener('ended', () => isCurrent() && stop())
    sound.addEventListener('error', failed)
    playing = { rowId, sound }
    sound.play().catch(failed)
    paint(rowId)
  }

  function listenRow(row: ModelRow) {
    const { scenes, speakers, all } = entriesOf(row)
    if (!all.length) return null
    const entry = () => all.find(({ id }) => id === chosen.get(row.id)) ?? all[0]
    const about = h('small.listen-about', entry().about)

    function onchange() {
      chosen.set(row.id, list.value)
      about.textContent = entry().about ?? ''
      stop()
      settling = setTimeout(() => buttons.get(row.id)?.isConnected && play(row.id, entry().url), SETTLE_MS)
    }
    const list = h(
      'select',
      { 'aria-label': `Hear ${row.name}`, value: entry().id, onchange },
      optionGroup('Hear it read a scene', scenes),
      optionGroup(`Its voices (${speakers.length})`, speakers),
    )
    const onclick = () => (playing?.rowId === row.id ? stop() : play(row.id, entry().url))
    const button = h('button.btn', { type: 'button', onclick })
    buttons.set(row.id, button)
    paint(row.id)
    return h('div.listen', h('span.ai-label', icon('volume-2', 'sm'), 'Listen'), pick(list), button, about)
  }

  return {
    listenRow,
    stop,
    /** A clip whose row is no longer shown would have no Stop. */
    stopIfHidden() {
      if (playing && !buttons.get(playing.rowId)?.isConnected) stop()
    },
  }
}

export type ClipPlayer = ReturnType<typeof clipPlayer>
