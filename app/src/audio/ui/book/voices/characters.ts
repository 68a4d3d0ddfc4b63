// The card of characters on the Voices step, and the banners that it shares with the Cast tab.

import { btn, h } from '../../../../shell/kit/elements.ts'
import { ownVoice } from '../../../book/project/own-voice.ts'
import type { Member } from '../../../studio/types.ts'
import type { Book } from '../../frame/page-state.ts'
import { note } from '../../kit/controls.ts'
import { dotted } from '../../kit/format.ts'
import { A } from '../../kit/lib.ts'
import { DESIGNER } from '../../voices/designer/download.ts'
import { byLines, linesOf, mainList, namesWords } from './cast-words.ts'
import { mainVoices, noCast, scanCast, workBox } from './cast-work.ts'

declare module '../../frame/page-state.ts' {
  interface State {
    /** The key of the character that the Cast tab opens at. */
    castFocus?: string | null
  }
}

const MOST_CHIPS = 10

export const colourDot = ({ key }: Member, cast: readonly Member[]) =>
  h('i.cast-dot', { style: { background: A.voiceColor(key, cast) } })

export function checkBanner({ id, data: { castCheck } }: Book) {
  if (!castCheck?.of) return null
  return note(
    'warn',
    `Who speaks was checked in ${A.fmtNum(castCheck.checked)} of ${A.fmtNum(castCheck.of)} chapters. The rest use the app’s own guesses for now.`,
    { action: btn('', null, 'Carry on checking', () => scanCast(id)) },
  )
}

export function mainBanner({ id, data }: Book) {
  const names = mainList(data).map(({ name }) => name)
  if (data.settings.mode !== 'cast' || !names.length) return null
  const [have, give] =
    names.length === 1
      ? [' has a speaking part but uses a group voice.', 'Give them a voice']
      : [' have speaking parts but share a group voice.', 'Give them their own voices']
  const how =
    data.settings.engine === DESIGNER
      ? 'The app designs a voice for each from how they speak in the book (about 20 seconds each), and you can change any of them after.'
      : 'The app gives each a different voice from this engine’s list; you can change any of them after.'
  return note('', [h('p', h('b', namesWords(names)), have), h('p.dim', how)], {
    icon: 'drama',
    action: btn('', null, give, () => mainVoices(id)),
  })
}

function showCast(key: string | null = null) {
  A.state.castFocus = key
  A.project.goTab('cast')
}

/** Who has a part that counts, and is read by the voice for others only because the book left it open. */
function openBanner({ cast, settings }: Book['data']) {
  const open = byLines(cast).filter(
    member =>
      !member.minor &&
      member.gender === 'neutral' &&
      !member.genderSet &&
      !member.defaultGroup &&
      !ownVoice(member, settings.engine),
  )
  if (!open.length) return null
  const are = open.length === 1 ? 'is a man or a woman' : 'are men or women'
  const names = namesWords(open.map(({ name }) => name))
  return note('', `The book doesn’t tell whether ${names} ${are}. Until you say so, the voice for others reads them.`, {
    icon: 'circle-help',
    action: btn('', null, 'Choose their voice group', () => showCast(open[0].key)),
  })
}

function chips({ cast, settings }: Book['data']) {
  const chip = (member: Member) => {
    const own = ownVoice(member, settings.engine)
    const title = dotted(linesOf(member), !own && 'uses the group voice')
    return h(
      'button.chip',
      { type: 'button', title, onclick: () => showCast(member.key) },
      colourDot(member, cast),
      h('span', member.name),
      ' ',
      h('small', own ? 'own voice' : 'group'),
    )
  }
  const more = cast.length - MOST_CHIPS
  return h(
    'div.line-up.cast-chips',
    byLines(cast).slice(0, MOST_CHIPS).map(chip),
    more > 0 && h('button.chip', { type: 'button', onclick: () => showCast() }, `${more} more ›`),
  )
}

const heading = (line: string, ...button: Node[]) =>
  h('div.cast-head', h('div.item-words', h('b', 'Characters'), h('small.dim', line)), button)

function nobodyYet(pid: string) {
  const find = () => scanCast(pid)
  const nobody = noCast.get(pid)
  const [line, button] = nobody
    ? [`${nobody} Added chapters or a changed text? Read it again.`, btn('', 'refresh-cw', 'Read it again', find)]
    : [
        'The app reads the book, works out who says each quote and gives each character a voice. Until then the narrator reads the quotes too.',
        btn('primary', 'users', 'Find the characters', find),
      ]
  // Not at the side: a second click would land on the Stop that comes there.
  return [heading(line), h('div.line-up', button)]
}

export function castCard(book: Book) {
  const { cast, settings } = book.data
  const work = workBox(book.id)
  if (work || !cast.length) return work ?? nobodyYet(book.id)
  const own = cast.filter(member => ownVoice(member, settings.engine)).length
  return [
    heading(
      `${cast.length} found · ${own ? `${own} with a voice of their own` : 'all use a group voice for now'}`,
      btn('', 'users', 'Edit the cast', () => showCast()),
    ),
    checkBanner(book),
    mainBanner(book),
    openBanner(book.data),
    chips(book.data),
  ]
}
