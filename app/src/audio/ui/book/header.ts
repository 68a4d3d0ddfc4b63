// The line over every tab of a book: its cover, how far it is, and what to do about flagged sentences.

import { plural } from '../../../common/text.ts'
import { type Child, h, icon } from '../../../shell/kit/elements.ts'
import { mediaAddress } from '../../../shell/kit/own-page.ts'
import type { Book, ProjectTab } from '../frame/page-state.ts'
import { bar } from '../kit/controls.ts'
import { percent } from '../kit/format.ts'
import { A } from '../kit/lib.ts'
import { bookFacts, listenedWords, redoneWords, settledWords } from './header-words.ts'
import { coverMenu } from './menus.ts'
import { link, openInStudio } from './shared.ts'
import { jobsOf, recordedOf } from './standing.ts'
import { isStep, TABS } from './tabs.ts'

/** By book: the two ways with flagged sentences never run at once, however often the header is drawn meanwhile. */
const atWork = new Map<string, 'sorting' | 'recording'>()

function showFirstFlagged() {
  const first = A.project.summary()?.chapters.find(({ stats }) => stats.flagged > 0)
  A.state.studioJump = 'problem'
  openInStudio(first?.id ?? A.state.studioChapter ?? undefined)
}

async function recordAgain(pid: string) {
  const redone = await A.try('proof.redo', pid)
  if (redone) A.toast(redoneWords(redone.lines))
}

async function sortByAi(pid: string) {
  const settled = await A.try('proof.settle', pid)
  if (settled) A.toast(settledWords(settled))
  await A.project.reload()
}

function flaggedWays(pid: string, drawAgain: () => void): Child {
  const work = atWork.get(pid)
  const start = (kind: 'sorting' | 'recording', run: (pid: string) => Promise<void>) => async () => {
    if (atWork.has(pid)) return
    atWork.set(pid, kind)
    drawAgain()
    await run(pid)
    atWork.delete(pid)
    drawAgain()
  }
  const busy = work && 'true'
  return h(
    'span.book-ways',
    link(work === 'sorting' ? 'The AI is reading them…' : 'Let the AI sort them', start('sorting', sortByAi), {
      'data-key': 'sort',
      'aria-disabled': busy,
      title:
        'The AI reads what the listen-back heard against the book and clears the ones that are only a mishearing (“birth” for “berth”). The rest stay for you to hear.',
    }),
    ' ',
    work !== 'sorting' &&
      link('Record them again', start('recording', recordAgain), {
        'aria-disabled': busy,
        title:
          'A fresh take of every flagged sentence; the listen-back checks them again. The old takes stay in Studio.',
      }),
  )
}

export function header(book: Book, tab: ProjectTab, drawAgain: () => void) {
  const { id, stats, coverUrl } = book
  const pct = percent(recordedOf(stats), stats.lines)
  const recording = jobsOf(A.state.queue, id).some(job => job.state === 'running')
  const progress = pct > 0 && pct < 100 && bar(pct, 'Recorded of the book')
  if (progress) progress.title = `${pct}% recorded`
  return [
    h(
      'button.book-cover',
      {
        type: 'button',
        title: 'Change the cover',
        'aria-label': 'Change the cover',
        'aria-haspopup': 'menu',
        onclick: coverMenu,
      },
      coverUrl ? h('img', { src: mediaAddress(coverUrl), alt: '', draggable: 'false' }) : icon('image-plus'),
    ),
    !isStep(tab) && h('h1.book-tool', TABS[tab].label),
    h(
      'p.book-facts',
      bookFacts(book),
      stats.flagged > 0 && [
        ' · ',
        link(`${plural(stats.flagged, 'sentence')} flagged ›`, showFirstFlagged, {
          class: 'to-check',
          'data-key': 'flagged',
          title: 'Sentences the listen-back thinks may be wrong: open Studio at the first one',
        }),
        !recording && [' ', flaggedWays(id, drawAgain)],
      ],
      stats.listened > 0 && h('span.book-listened', listenedWords(stats)),
    ),
    progress,
  ]
}
