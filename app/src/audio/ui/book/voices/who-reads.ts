// The top of the Voices step: the engine that a book records with, and whether one narrator or a full cast reads it.

import { btn, h } from '../../../../shell/kit/elements.ts'
import { segments } from '../../../../shell/kit/segments.ts'
import type { EngineEstimate, Settings } from '../../../studio/types.ts'
import { type Book, type Engines, engineName } from '../../frame/page-state.ts'
import { field, listBox, pick } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { recordedOf } from '../standing.ts'
import { engineOption, hadEngine, switchWords } from './cast-words.ts'
import { scanCast, tellSearchOf } from './cast-work.ts'
import { saveEngine, saveSettings } from './settings.ts'

type Mode = Settings['mode']

export interface Usable {
  id: string
  name: string
}

const MODES: readonly { id: Mode; label: string }[] = [
  { id: 'single', label: 'One narrator' },
  { id: 'cast', label: 'A full cast' },
]

const MODE_QUESTIONS = {
  cast: ['Use a full cast?', 'Characters will speak their quotes in their own voices.'],
  single: [
    'Use one narrator?',
    'The narrator will read every line, quotes included. The characters found are kept, so you can switch back.',
  ],
}

export const nameOfEngine = (id: string) => engineName(id) ?? id.replace(/^service:/, '')

/** Those that can record here; before them the book's own when it can't. */
export function usableEngines({ local, services }: Engines, own: string | null): Usable[] {
  const usable = [
    ...local.filter(({ ready }) => ready),
    ...services.filter(({ connected }) => connected).map(({ id, name }) => ({ id, name: `${name} (your key)` })),
  ]
  if (!own || usable.some(({ id }) => id === own)) return usable
  return [{ id: own, name: `${nameOfEngine(own)} (not set up here)` }, ...usable]
}

/** A recording may have gone on since the tab was drawn. */
const recordedNow = (book: Book) => recordedOf((A.project.summary() ?? book).stats)

/** Asks first when there are recordings; true when the book was switched. */
export async function switchEngine(book: Book, { id, name }: Usable) {
  const recorded = recordedNow(book)
  if (recorded && !(await A.confirm(`Switch to ${name}?`, switchWords(book.data, id, recorded), 'Switch'))) return false
  return !!(await saveEngine(book, id))
}

async function switchMode(book: Book, mode: Mode) {
  const recorded = recordedNow(book)
  const [question, means] = MODE_QUESTIONS[mode]
  // With a cast found, it may have been read the other way before.
  const but = book.data.cast.length ? ', but for those recorded that way before' : ''
  const text = `${means} Lines that change voice are marked to record again${but} (${A.fmtNum(recorded)} recorded now); nothing is recorded again until you press Record.`
  if (recorded && !(await A.confirm(question, text, 'Switch'))) return false
  tellSearchOf(book.id, mode)
  const saved = await saveSettings(book.id, { mode })
  if (saved && mode === 'cast' && !saved.data.cast.length && !saved.data.castCheck) scanCast(book.id)
  return !!saved
}

/** For what leaves the book with a full cast: false when the person would rather keep the recordings of one narrator. */
export const useFullCast = async (book: Book) => book.data.settings.mode === 'cast' || switchMode(book, 'cast')

/** `changed` draws the tab again. */
export function engineRow(book: Book, usable: Usable[], estimates: readonly EngineEstimate[], changed: () => unknown) {
  const { engine, mode } = book.data.settings
  const entry = ({ id, name }: Usable) => {
    const estimate = estimates.find(each => each.id === id)
    return [id, engineOption(name, estimate)] as const
  }

  async function onchange() {
    const chosen = usable[list.selectedIndex]
    const had = hadEngine((A.project.summary() ?? book).data, chosen.id)
    if (!(await switchEngine(book, chosen))) {
      list.value = engine ?? ''
      return
    }
    changed()
    A.toast(
      `This book now reads with ${chosen.name}. Its voices are ${had ? 'those it had before' : 'the engine’s defaults'}; change any of them here.`,
      'good',
      5000,
    )
  }

  const list = listBox(usable.map(entry), { value: engine, onchange })
  const setMode = async (chosen: Mode) => (await switchMode(book, chosen)) && changed()
  return h(
    'div.engine-row',
    field('Voice engine', pick(list)),
    h(
      'div.field',
      h('span.field-name', { 'aria-hidden': 'true' }, 'Who reads'),
      segments('Who reads', MODES, mode === 'cast' ? 'cast' : 'single', setMode),
    ),
    btn('', 'audio-lines', 'More engines', () => A.go('settings:voices')),
  )
}
