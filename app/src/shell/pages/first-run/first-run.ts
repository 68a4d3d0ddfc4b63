// The two questions after the first sign-in: what to make first, and how the AI for it runs.

import type { Workspace } from '../../../common/records/route.ts'
import type {} from '../../frame/routing.ts'
import { type Child, h, icon } from '../../kit/elements.ts'
import { isWorkspace, QF, takeTurns } from '../../lib.ts'
import type { ShellPrefs } from '../../shell-state.ts'
import type {} from '../ai/panel.ts'

const PURPOSES = [
  {
    id: 'write',
    icon: 'pen-line',
    title: 'Write a book',
    text: 'Novels, stories and non-fiction. Plan it, write it with the AI or by yourself, and export it ready to publish.',
  },
  {
    id: 'cover',
    icon: 'image',
    title: 'Make a book cover',
    text: 'Give it a title and the AI paints the artwork and sets the lettering. Move and restyle the words, then export it for stores.',
  },
  {
    id: 'manga',
    icon: 'book-image',
    title: 'Draw a manga or comic',
    text: 'Manga, comics and webtoons. Describe the story and the AI plans the pages and draws every panel.',
  },
  {
    id: 'audio',
    icon: 'headphones',
    title: 'Make an audiobook',
    text: 'Turn a manuscript into a narrated audiobook, with one voice or a full cast, ready for stores.',
  },
] as const

const AI_HEADINGS: Record<Workspace | 'cover', string> = {
  write: 'Choose the AI that writes with you',
  cover: 'Choose the AI that paints your covers',
  manga: 'Choose the AI that draws for you',
  audio: 'Choose the voice that narrates',
}

/** The cover maker is no workspace: it sits beside every craft. */
const homeOf = (purpose: string): Workspace => (isWorkspace(purpose) ? purpose : 'write')

const turns = takeTurns()
let panel: ReturnType<typeof QF.aiPanel> | undefined

/** Only the last press goes on, and none once the screen was left. */
async function keepThen(patch: Partial<ShellPrefs>, goOn: () => void) {
  const current = turns.take()
  await QF.setPrefs(patch)
  if (current()) goOn()
}

function pickPurpose(purpose: string) {
  QF.S.ws = homeOf(purpose)
  keepThen({ purpose, workspace: QF.S.ws, step: 'ai' }, () => QF.go({ page: 'onboarding', step: 'ai' }))
}

function showStep(root: HTMLElement, step: 1 | 2, heading: string, lead: string, ...content: Child[]) {
  const marks = h(
    'span.step-marks',
    { role: 'img', 'aria-label': `Step ${step} of 2` },
    h('i.lit'),
    h('i', { class: step === 2 && 'lit' }),
  )
  root.append(
    h('header.bare-top', QF.mark(24), h('span', 'Quillane Forge'), marks),
    h(
      'main.bare-body.first-run-body',
      h('div.first-run', { 'data-step': step }, h('h1', { tabindex: -1 }, heading), h('p.lead', lead), content),
    ),
  )
}

function purposeStep(root: HTMLElement) {
  const name = QF.firstName(QF.S.account)
  const cards = PURPOSES.map(({ id, icon: sign, title, text }) =>
    h(
      'button.purpose',
      { type: 'button', class: id === 'cover' ? 'covers' : id, onclick: () => pickPurpose(id) },
      h('span.emblem', icon(sign, 'lg')),
      h('b', title),
      ' ',
      h('span.dim', text),
    ),
  )
  const heading = `${name && `Welcome, ${name}. `}What would you like to make first?`
  showStep(root, 1, heading, 'Pick one to start with. The others are always a click away.', h('div.purposes', cards))
  cards[0].focus()
}

function aiStep(root: HTMLElement, purpose: string) {
  const isCover = purpose === 'cover'
  const workspace = homeOf(purpose)
  // A cover's artwork comes from the drawing AI.
  const craft = isCover ? 'manga' : workspace

  const back = () => keepThen({ step: 'purpose' }, () => QF.go({ page: 'onboarding', step: 'purpose' }))
  function finish() {
    const aiSeen = { ...QF.S.prefs.aiSeen, [craft]: true }
    keepThen({ onboarded: true, step: 'done', aiSeen, workspace }, () => {
      QF.enter()
      if (isCover) QF.go({ page: 'covers' })
    })
  }

  const link = (label: string, onclick: () => void) => h('button.link', { type: 'button', onclick }, label)
  const place = h('div.first-run-ai')
  const foot = h('p.first-run-foot', link('Back', back), ' · ', link('Decide later', finish))
  const heading = AI_HEADINGS[isCover ? 'cover' : craft]
  showStep(root, 2, heading, 'Pick one to begin. You can change it whenever you like.', place, foot)
  panel = QF.aiPanel(place, { ws: craft, first: true, onDone: finish, unit: isCover ? 'cover' : '' })
  root.querySelector('h1')?.focus()
}

QF.pages.onboarding = {
  render(root, route) {
    const { purpose } = QF.S.prefs
    if (route.step === 'ai' && purpose) aiStep(root, purpose)
    else purposeStep(root)
  },
  leave() {
    turns.end()
    panel?.close()
  },
}
