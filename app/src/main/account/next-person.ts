// What a person leaves on this computer when another one signs in. The list is whole: whatever is not on it is the
// computer user's, such as covers, titles, sales, audiobooks, voices, models and where the backup is kept. What can be
// chosen anew goes; what was work waits, sealed, for that person's return.

import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isDiskFull, messageOf, PersonError } from '../../common/errors.ts'
import { saveWhole } from '../../common/files/atomic-file.ts'
import { inTime, sleep } from '../../common/time.ts'
import { recordOf, stringOf } from '../../common/values.ts'
import type {} from '../backup/types.ts'
import type { Context } from '../context.ts'
import { type ChangeOfPerson, readWaiting, type SetAside, setAside, waitingRoom } from '../core/set-aside.ts'

const DISK_FULL =
  'The disk is full, so what the last person wrote here can’t be put away for them. Free up space, then sign in again.'
const CLOSING_MS = 5_000
const CHECK = /^\d{1,12}\.json$/
const isCheck = (name: string) => CHECK.test(name)

type Move = (change: ChangeOfPerson) => unknown

/**
 * What one person keeps in a room leaves, and the next one's comes back. A change may be cut off in the middle: who has a
 * room by then is noted, so that nothing of theirs is taken for the last person's.
 */
function mover({ USER_DATA, secrets, prefs }: Context, last: string, next: string) {
  const aside = setAside(USER_DATA, secrets)
  const room = (name: string, move: Move) => async () => {
    const owner = stringOf(prefs.get('movedIn')[name]) || last
    if (owner === next) return
    const taken: string[] = []
    async function take(what: string) {
      const found = await readWaiting(aside, next, what)
      // What can't be opened now may be at their next return.
      if (Object.keys(found).length) taken.push(`${what}.json`)
      return found
    }
    await move({ last: owner, next, ...waitingRoom(aside), take })
    prefs.setIn('movedIn', name, next)
    await Promise.all(taken.map(what => aside.drop(next, what)))
  }
  return { aside, room }
}

/** A sign-in that ended by itself left its pages open and their storage full. A closing page may still write there. */
async function leavePages(ctx: Context) {
  const closed = ctx.siteWcs().map(page => new Promise<void>(resolve => page.once('destroyed', resolve)))
  ctx.onNewPerson?.()
  await inTime(Promise.all(closed), CLOSING_MS, () => [])
  await ctx.account!.clearKept()
}

/** They hold words of the account's books, and hours of the AI's reading. */
function checksOf(ctx: Context, aside: SetAside) {
  const { USER_DATA, bookCheck } = ctx
  const folder = join(USER_DATA, 'book-check')

  return {
    async leave({ last }: ChangeOfPerson) {
      for (const end = Date.now() + CLOSING_MS; bookCheck?.busy() && Date.now() < end; ) await sleep(50)
      bookCheck?.stopAll()
      for (const name of (await readdir(folder).catch(() => [])).filter(isCheck)) {
        await aside.put(last, name, await readFile(join(folder, name)))
        await rm(join(folder, name))
      }
    },
    async comeBack({ next }: Pick<ChangeOfPerson, 'next'>) {
      for (const name of (await aside.names(next)).filter(isCheck)) {
        const check = await aside.get(next, name)
        if (!check) continue
        await saveWhole(join(folder, name), check)
        await aside.drop(next, name)
      }
    },
  }
}

const textsOf = (items: unknown) =>
  Object.fromEntries(Object.entries(recordOf(items)).map(([key, text]) => [key, stringOf(text)]))

/** Typed ideas, pen names, lists of what was done. */
async function changeStored({ desktop: { pages } }: Context, { last, leave, take }: ChangeOfPerson) {
  await leave(last, 'pages', pages.stored())
  const stored = Object.entries(await take('pages')).map(([page, items]) => [page, textsOf(items)])
  pages.replaceStored(Object.fromEntries(stored))
}

/** Throws when there is no room to put the last person's work away: whoever comes in would find it, and keep it. */
export async function changePerson(ctx: Context, last: string, next: string) {
  const { aside, room } = mover(ctx, last, next)
  const checks = checksOf(ctx, aside)
  const belongings: (() => unknown)[] = [
    // Their choices in the suite, the first run's among them.
    () => ctx.prefs.forgetPerson(),
    // What the modules hold in memory, the site's pages, and what those keep.
    () => leavePages(ctx),
    room('pages', change => changeStored(ctx, change)),
    // Manga: keys, and the folders of their comics.
    room('manga', change => ctx.manga.reset(change)),
    // Audio: keys, the exports folder, and what the account's library has of each audiobook.
    room('audio', change => ctx.audio.reset(change)),
    room('checks left', checks.leave),
    // Also of whoever is back before somebody else had the room whole.
    () => checks.comeBack({ next }),
    // The next person has not been asked their age.
    () => ctx.getLocalAi().leaveAdults(),
    // The words of the next one's books don't go into a folder that this one chose.
    () => ctx.backup.noteChooser(),
  ]
  for (const leave of belongings) {
    try {
      await leave()
    } catch (error) {
      if (isDiskFull(error)) throw new PersonError(DISK_FULL, { cause: error })
      ctx.logger.log('warn', 'account', `A workspace was not reset for the new person: ${messageOf(error)}`)
    }
  }
  const done = 'A different account signed in: the last person’s choices and saved keys on this computer were cleared.'
  ctx.logger.log('info', 'account', done)
}
