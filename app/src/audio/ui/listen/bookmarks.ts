import { h, iconBtn } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'
import { A } from '../kit/lib.ts'
import type { Playing } from './playing.ts'
import { type Bookmark, keptMoment, withBookmark } from './record.ts'
import { AFTERGLOW, momentAt, placeOf } from './timeline.ts'
import { bookOf, isShown, save, type Visit } from './visit.ts'

const LONGEST_TEXT = 120
const GONE = 'A chapter that is gone'

function keep(visit: Visit, bookmarks: Bookmark[]) {
  visit.record.bookmarks = bookmarks
  save(visit)
  visit.screen.drawTop()
}

export function addBookmark(visit: Visit) {
  const { chapter, track, record } = visit
  if (!chapter || !track) return
  const place = track.place()
  const entry = track.map.find(({ missing, t0, t1 }) => !missing && t0 <= place && place < t1 + AFTERGLOW)
  const text = chapter.lines.find(({ id }) => id === entry?.lineId)?.text.slice(0, LONGEST_TEXT) ?? chapter.title
  keep(
    visit,
    withBookmark(record.bookmarks, {
      cid: chapter.id,
      ...keptMoment(momentAt(track.map, place)),
      text,
      at: Date.now(),
    }),
  )
  A.toast(`Bookmarked: ${chapter.title}, ${A.fmtTime(place)}.`, '', 2500)
}

export async function showBookmarks(visit: Visit, playing: Playing) {
  const titles = new Map(bookOf(visit).chapters.map(({ id, title }) => [id, title]))
  const list = h('div')

  function draw(choose: (bookmark: Bookmark) => void) {
    const remove = (gone: Bookmark) => {
      keep(
        visit,
        visit.record.bookmarks.filter(bookmark => bookmark !== gone),
      )
      draw(choose)
      if (!visit.record.bookmarks.length) list.closest<HTMLElement>('[role="dialog"]')?.focus()
    }
    const row = (bookmark: Bookmark) =>
      h(
        'li',
        h(
          'button.passage',
          { type: 'button', onclick: () => choose(bookmark) },
          h('small.dim', `${titles.get(bookmark.cid) ?? GONE} · ${A.fmtTime(bookmark.t)}`),
          ' ',
          h('span.one-line', bookmark.text),
        ),
        iconBtn('trash-2', 'Remove', () => remove(bookmark), { class: 'sm' }),
      )
    const { bookmarks } = visit.record
    redraw(list, () =>
      bookmarks.length
        ? h('ul.passages', bookmarks.map(row).reverse())
        : h('p.dim', 'No bookmarks yet. Press ', h('b', 'Bookmark'), ' (or B) while it plays.'),
    )
  }

  const chosen = await A.modal<Bookmark>({
    title: 'Bookmarks',
    body: list,
    buttons: [{ label: 'Close' }],
    onMount: (_root, close) => draw(close),
  })
  if (!chosen || !isShown(visit) || !titles.has(chosen.cid)) return
  if (chosen.cid === visit.chapter?.id && visit.track) playing.jumpTo(placeOf(visit.track.map, chosen))
  else playing.open(chosen.cid, chosen, false)
}
