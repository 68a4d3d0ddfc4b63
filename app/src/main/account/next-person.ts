// What a person leaves on this computer when another one signs in. The list is whole: whatever is not on it is the
// computer user's, such as covers, titles, sales, audiobooks, voices, models and where the backup is kept. What can be
// chosen anew goes; what was work waits, sealed, for that person's return.

import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { saveWhole } from '../../common/atomic-file.ts'
import { messageOf } from '../../common/errors.ts'
import { inTime, sleep } from '../../common/time.ts'
import type {} from '../backup/types.ts'
import type { Context } from '../context.ts'
import { type ChangeOfPerson, readWaiting, setAside, waitingRoom } from '../core/set-aside.ts'

const CLOSING_MS = 5_000
const CHECK = /^\d{1,12}\.json$/
const isCheck = (name: string) => CHECK.test(name)

function changeOf(ctx: Context, last: string, next: string) {
  const aside = setAside(ctx.USER_DATA, ctx.secrets)
  const taken = new Set<string>()
  const change: ChangeOfPerson = {
    last,
    next,
    ...waitingRoom(aside),
    take(name) {
      taken.add(`${name}.json`)
      return readWaiting(aside, next, name)
    },
  }
  const end = () => Promise.all([...taken].map(name => aside.drop(next, name)))
  return { change, aside, end }
}

/** A sign-in that ended by itself left its pages open and their storage full. A closing page may still write there. */
async function leavePages(ctx: Context) {
  const closed = ctx.siteWcs().map(page => new Promise<void>(resolve => page.once('destroyed', resolve)))
  ctx.onNewPerson?.()
  await inTime(Promise.all(closed), CLOSING_MS, () => [])
  await ctx.account!.clearKept()
}

/** They hold words of the account's books, and hours of the AI's reading. */
async function changeChecks({ USER_DATA, bookCheck }: Context, { change, aside }: ReturnType<typeof changeOf>) {
  const folder = join(USER_DATA, 'book-check')
  for (const end = Date.now() + CLOSING_MS; bookCheck?.busy() && Date.now() < end; ) await sleep(50)
  for (const name of (await readdir(folder).catch(() => [])).filter(isCheck)) {
    await aside.put(change.last, name, await readFile(join(folder, name)))
    await rm(join(folder, name))
  }
  for (const name of (await aside.names(change.next)).filter(isCheck)) {
    const check = await aside.get(change.next, name)
    if (!check) continue
    await saveWhole(join(folder, name), check)
    await aside.drop(change.next, name)
  }
}

export async function changePerson(ctx: Context, last: string, next: string) {
  const changing = changeOf(ctx, last, next)
  const { change } = changing
  const belongings: (() => unknown)[] = [
    // Their choices in the suite, the first run's among them.
    () => ctx.prefs.forgetPerson(),
    // What the modules hold in memory, the site's pages, and what those keep.
    () => leavePages(ctx),
    // Marks, names and drafts that the suite's own pages keep.
    () => ctx.desktop.pages.forgetStored(),
    // Manga: keys, and the folders of their comics.
    () => ctx.manga.reset(change),
    // Audio: keys, the exports folder, and what the account's library has of each audiobook.
    () => ctx.audio.reset(change),
    () => changeChecks(ctx, changing),
    // The next person has not been asked their age.
    () => ctx.getLocalAi().leaveAdults(),
    // The words of the next one's books don't go into a folder that this one chose.
    () => ctx.backup.noteChooser(),
    changing.end,
  ]
  for (const leave of belongings) {
    try {
      await leave()
    } catch (error) {
      ctx.logger.log('warn', 'account', `A workspace was not reset for the new person: ${messageOf(error)}`)
    }
  }
  const done = 'A different account signed in: the last person’s choices and saved keys on this computer were cleared.'
  ctx.logger.log('info', 'account', done)
}
