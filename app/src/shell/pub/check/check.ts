// The editing stage of a title. Nothing here changes the book: what is accepted goes into the files made from it.

import type { CheckView } from '../../../main/publish/manuscript/types.ts'
import { btn, h } from '../../kit/elements.ts'
import { waiting } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { type Desk, pubSections, type Section } from '../desk.ts'
import { group, head } from '../kit/fields.ts'
import { makeButton } from '../kit/files.ts'
import { counted } from '../kit/words.ts'
import { pubCoverBytes } from '../print/cover-bytes.ts'
import { glance, people, readersSaid } from './about.ts'
import { whatItFound } from './findings.ts'
import { hearRead, readCards } from './reads.ts'
import { sourceLine } from './source.ts'
import type { Visit } from './visit.ts'
import { fixesLine } from './words.ts'

async function askState({ rec }: Desk) {
  const answer = await QF.call('pub.checkState', rec.id).catch(() => null)
  return answer?.ok ? answer : null
}

function keepFacts(desk: Desk, { ranAt, counts: { hard, fixes } }: CheckView) {
  desk.facts.check = { ranAt, hard, fixes }
}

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
    ...{ desk, state: null, filter: 'open', folded: new Set(), whole: new Set() },
    ...{ busy: false, error: '', waits: false, paint },
    isShown: () => box.isConnected,
    take(state) {
      // The rail is still there when the section has been left.
      keepFacts(desk, state)
      desk.railAgain()
      visit.state = state
      paint()
    },
  }

  const lead =
    'Find the slips before a reader does. Nothing here changes your book: what you accept goes into a corrected copy.'
  box.classList.add('pub-check')
  box.append(head('Check the manuscript', lead), source, results, corrected)
  askState(desk).then(state => (state ? visit.take(state) : paint()))
  section.heard = message => hearRead(visit, message)
  return () => delete section.heard
}

const section: Section = {
  name: 'Check',
  icon: 'search-check',
  needs: ({ rec: { parts, manuscript } }) => !!parts.book || !!manuscript.file || !parts.comic,
  async load(desk) {
    const state = await askState(desk)
    if (state) keepFacts(desk, state)
  },
  state: ({ facts: { check } }) => (!check?.ranAt ? '' : check.hard > 0 ? 'todo' : 'done'),
  missing: ({ facts }) => `${counted(facts.check?.hard ?? 0, 'problem')} a store would refuse`,
  render,
}

pubSections.check = section
