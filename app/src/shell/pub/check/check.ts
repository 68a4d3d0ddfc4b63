// The editing stage of a title. Nothing here changes the book: what is accepted goes into the files made from it.

import { btn, h } from '../../kit/elements.ts'
import { waiting } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { type Desk, pubSections, type Section } from '../desk.ts'
import { group, head } from '../kit/fields.ts'
import { counted } from '../kit/figures.ts'
import { makeButton } from '../kit/files.ts'
import { pubCoverBytes } from '../print/cover-bytes.ts'
import { glance, people, readersSaid } from './about.ts'
import { fixesLine } from './check-words.ts'
import { whatItFound } from './findings.ts'
import { askState, knownOf } from './known.ts'
import { hearRead, readCards } from './reads.ts'
import { sourceLine } from './source.ts'
import type { Visit } from './visit.ts'

/** Made once, so that a file being made keeps its busy button while the findings change. */
function correctedCopy(desk: Desk, fixes: HTMLElement) {
  const book = desk.item(desk.rec.parts.book ?? '')
  return group(
    'The corrected copy',
    fixes,
    h(
      'div.pub-buttons',
      makeButton(desk, null, 'download', 'Save as Word', 'docx'),
      makeButton(desk, null, 'download', 'Save as EPUB', 'epub', async () => ({ cover: await pubCoverBytes(desk) })),
      makeButton(desk, 'quiet', 'file-text', 'Markdown', 'md'),
      makeButton(desk, 'quiet', 'file-text', 'Plain text', 'txt'),
    ),
    h(
      'p.pub-note',
      'Your book in Write is not changed by any of this. To carry the fixes back, make the same changes there, or bring the corrected Word file in as a new book.',
    ),
    book &&
      btn(null, 'book-open', 'Open the book in Write', () => desk.flush().then(() => QF.open('write', book.target))),
  )
}

function render(box: HTMLElement, desk: Desk) {
  const known = knownOf(desk)
  const source = h('div', waiting('Looking…'))
  const results = h('div.pub-results')
  const fixes = h('span')
  const corrected = correctedCopy(desk, fixes)
  corrected.hidden = true

  function paint() {
    if (!visit.isShown()) return
    const { manuscript, parts } = desk.rec
    const state = (manuscript.file || parts.book) && visit.state?.ranAt ? visit.state : null
    QF.redraw(source, () => sourceLine(visit))
    QF.redraw(
      results,
      () =>
        state && [glance(state), readCards(visit, state), whatItFound(visit, state), readersSaid(desk), people(state)],
    )
    corrected.hidden = !state
    fixes.textContent = fixesLine(state?.counts.fixes ?? 0)
  }

  const visit: Visit = {
    ...{ desk, filter: 'open', folded: new Set(), whole: new Set() },
    ...{ busy: false, error: '', waits: false, paint },
    get state() {
      return known.state
    },
    isShown: () => box.isConnected,
  }

  const lead =
    'Find the slips before a reader does. Nothing here changes your book: what you accept goes into a corrected copy.'
  box.classList.add('pub-check')
  box.append(head('Check the manuscript', lead), source, results, corrected)
  known.onChange = paint
  if (known.state) paint()
  askState(desk).then(() => known.state || paint())
  if (!desk.facts.readers) desk.loaded.then(() => known.state && desk.facts.readers?.unread && paint())
  section.heard = message => hearRead(visit, message)
  return () => {
    delete section.heard
    delete known.onChange
  }
}

const section: Section = {
  name: 'Check',
  icon: 'search-check',
  needs: ({ rec: { parts, manuscript } }) => !!parts.book || !!manuscript.file || !parts.comic,
  load: askState,
  state: ({ facts: { check } }) => (!check?.ranAt ? '' : check.hard > 0 ? 'todo' : 'done'),
  missing: ({ facts }) => `${counted(facts.check?.hard ?? 0, 'problem')} a store would refuse`,
  render,
}

pubSections.check = section
