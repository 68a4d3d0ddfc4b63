// The audiobook studio's side of the main process. Loading it only reads the disk: the studio itself is made when
// something first needs it, so Home and the AI overview list audiobooks and voices without starting anything.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../common/errors.ts'
import type { Context } from '../../main/context.ts'
import { addHook, addSignOut } from '../../main/hooks.ts'
import { converterIn } from '../render/export/ffmpeg.ts'
import { VoicePack } from '../voice/pack/pack.ts'
import { audioAccount } from './account.ts'
import { keepAwake } from './awake.ts'
import { carryOver } from './carry-over.ts'
import { answerPage } from './channel.ts'
import { clipFile } from './clips.ts'
import { audioFolders, oldDataFolder } from './folders.ts'
import { Keys } from './keys.ts'
import { answerMedia } from './media.ts'
import { type Audio, audioMembers } from './members.ts'
import { narratorChoice } from './narrator/choice.ts'
import { voiceModels } from './narrator/models.ts'
import { pageLink } from './page-link.ts'
import { Prefs } from './prefs.ts'
import { watchQuit } from './quit.ts'
import { started } from './started.ts'
import type { Host } from './types.ts'

declare module '../../main/context.ts' {
  interface Context {
    audio: Audio
    /** The file of a clip that ships with the suite, named from the resources folder; null for anything else. */
    audioSample(path: string): string | null
  }
  interface Api {
    /** Pauses whatever the audiobook page plays. */
    'audio.pause': () => true
  }
}

declare module './table.ts' {
  interface AudioEvents {
    pause: null
  }
}

const LISTS_MS = 1_500

function openPrefs({ app, logger }: Context, data: string) {
  const isFirstRun = !existsSync(join(data, 'prefs.json'))
  const prefs = new Prefs(data)
  const oldData = oldDataFolder(app)
  if (isFirstRun && oldData) carryOver(oldData, data, prefs, logger)
  return prefs
}

/** A burst of changes gives one refresh. */
function listsRefresher(ctx: Context) {
  let isWaiting = false
  const refresh = () => {
    isWaiting = false
    ctx.libraryChanged('audio')
  }
  return () => {
    if (!isWaiting) setTimeout(refresh, LISTS_MS).unref()
    isWaiting = true
  }
}

function makeHost(ctx: Context): Host {
  const { app, desktop, logger } = ctx
  const data = join(ctx.USER_DATA, 'audio')
  const prefs = openPrefs(ctx, data)
  const keys = new Keys(data, desktop.crypto, ctx.account!)
  const folders = audioFolders(app, data, prefs)
  const page = pageLink(ctx)
  const pack = new VoicePack({ root: folders.voicePack, logger, fetch: desktop.fetch })
  const models = voiceModels(folders.voiceModels)
  const aiChanged = () => ctx.ai.changed()
  return {
    ctx,
    prefs,
    keys,
    folders,
    page,
    pack,
    models,
    aiChanged,
    account: audioAccount(ctx, prefs),
    awake: keepAwake(desktop.power),
    narrator: narratorChoice({ prefs, keys, pack, models, send: page.send, aiChanged }),
    listsChanged: listsRefresher(ctx),
    booted: null,
    engine: null,
    quitting: false,
    leaving: false,
    folderNote: '',
  }
}

function serveMedia({ ctx, folders }: Host) {
  try {
    ctx.desktop.partition('').handleScheme('xa-media', ({ address }) => answerMedia(address, folders.mediaRoots()))
  } catch (error) {
    ctx.logger.log('error', 'audio', `Recordings can’t be played: ${messageOf(error)}`)
  }
}

function followAccount(host: Host) {
  const { ctx, prefs, page, account } = host
  addHook(ctx, 'onPaired', () => {
    host.booted?.library.resume()
    account.state(true).then(
      state => page.send('account', state),
      () => {},
    )
  })
  addSignOut(ctx, async () => {
    const library = host.booted?.library
    await library?.saveAllWaiting()
    library?.forgetAccount()
    prefs.set({ account: null })
    page.send('account', { signedIn: false })
  })
}

/** The window is there first. */
const GO_ON_MS = 5_000

/** A queue that the last run left goes on wherever the person works: they may not open Audio for days. */
function goOnRecording(host: Host) {
  const goOn = async () => {
    const { readQueue } = await import('../render/record/queue-file.ts')
    const { jobs, paused } = readQueue(join(host.folders.data, 'queue.json'))
    if (!jobs.length || paused || host.quitting) return
    // Their disk may be joined later: now every job would fail.
    if (jobs.some(({ pid }) => existsSync(join(host.folders.projects(), pid)))) return void (await started(host))
    host.ctx.logger.log('info', 'audio', 'The recording waits: its books are not there.')
  }
  const failed = (error: unknown) =>
    host.ctx.logger.log('warn', 'audio', `The recording did not go on: ${messageOf(error)}`)
  setTimeout(() => void goOn().catch(failed), GO_ON_MS).unref()
}

export function audioHost(ctx: Context) {
  const host = makeHost(ctx)
  converterIn(ctx.app.resourcesPath)
  ctx.audioSample = path => clipFile(host.folders.resources, path)
  ctx.api['audio.pause'] = () => {
    host.page.send('pause', null)
    return true
  }
  answerPage(host)
  serveMedia(host)
  ctx.audio = audioMembers(host)
  followAccount(host)
  watchQuit(host)
  goOnRecording(host)
}
