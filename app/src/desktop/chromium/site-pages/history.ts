import { sleep } from '../../../common/time.ts'
import type { HistoryEntry } from '../../page-types.ts'
import type { Session } from '../connection.ts'

const TRIES = 50
const STEP_MS = 10

/** Where a page has been. What never came, and what the suite showed in its stead, is passed over. */
export function createHistory() {
  let entries: { id: number; url: string; title: string }[] = []
  let index = -1
  /** Entries whose page never came. */
  const failures = new Set<number>()
  /** Addresses that the page was taken away from. */
  const refused = new Set<string>()

  async function read(session: Session) {
    // Right after a document took over, the engine may not yet answer for it.
    for (let tries = 0; tries < TRIES && !session.isClosed(); tries++) {
      const answer = await session.send('Page.getNavigationHistory').catch(() => null)
      if (answer) {
        entries = answer.entries
        index = answer.currentIndex
        return
      }
      await sleep(STEP_MS)
    }
  }

  function entryTo(step: 1 | -1) {
    let at = index + step
    while (entries[at] && (failures.has(entries[at].id) || entries[at].url.startsWith('file:'))) at += step
    const entry = entries[at]
    // The blank page that every view begins with is no place to go back to.
    return !entry || refused.has(entry.url) || (at === 0 && entry.url === 'about:blank') ? null : entry
  }

  return {
    read,
    entryTo,
    /** The main frame is at an address, whose page came or did not. */
    note(address: string, came: boolean) {
      // What is shown in its stead may be there already.
      const entry = entries.slice(0, index + 1).findLast(({ url }) => url === address)
      if (entry && came) failures.delete(entry.id)
      else if (entry) failures.add(entry.id)
    },
    refuse: (address: string) => void refused.add(address),
    entry: () => entries[index]?.id ?? 0,
    previous(): HistoryEntry | null {
      const entry = entryTo(-1)
      return entry && { address: entry.url, title: entry.title }
    },
  }
}
