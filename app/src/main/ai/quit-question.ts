// Every quit first asks while it would cut something off: one question for the whole suite, and none after "Quit".

import type { Context } from '../context.ts'
import { isMoving } from './job-view.ts'
import { audioWork } from './narrator.ts'

interface Question {
  title: string
  message: string
  detail: string
  /** The button that keeps the work going. */
  keep: string
}

const WRITING: Question = {
  title: 'The AI is writing',
  message: 'The AI on this computer is still writing',
  detail: 'If you quit, it stops. Your book keeps what is already written.',
  keep: 'Keep Writing',
}

const DRAWING: Question = {
  title: 'The AI is drawing',
  message: 'The AI on this computer is still drawing',
  detail: 'If you quit, the picture it is drawing is lost. What is already drawn is kept.',
  keep: 'Keep Drawing',
}

const DOWNLOADING: Question = {
  title: 'Still downloading',
  message: 'An AI model is still downloading',
  detail: 'If you quit, the download pauses. It carries on from where it stopped when you press Resume in AI set-up.',
  keep: 'Keep Downloading',
}

const RECORDING =
  'If you quit now, the recording stops. Chapters already recorded are kept, and the rest can be recorded the next time you open Quillane Forge.'
const PREPARING =
  'If you quit now, what you changed there is lost. Press “Make the audiobook” first: the book can still be edited afterwards.'
const OTHERS = 'If you quit now, it stops and may have to start again.'

const ONLINE: Question = {
  title: 'Still working',
  message: 'The manga studio is still working',
  detail: OTHERS,
  keep: 'Keep Going',
}

const aboutAudio = (message: string): Question => ({
  title: 'Still working',
  message,
  detail: /record/i.test(message) ? RECORDING : /being prepared/.test(message) ? PREPARING : OTHERS,
  keep: 'Keep Going',
})

function stillWorking(ctx: Context) {
  if (ctx.relay?.current) return WRITING
  const audio = audioWork(ctx)
  if (audio) return aboutAudio(audio)
  if (ctx.localAi?.art.state === 'busy') return DRAWING
  // The picture in hand is paid for all the same.
  if (ctx.manga?.isAtWork() && ctx.prefs.get('routes').manga !== 'local') return ONLINE
  return ctx.localAi?.dl.list().some(isMoving) ? DOWNLOADING : null
}

export function quitQuestion(ctx: Context) {
  let agreed = false
  let onScreen: Promise<boolean> | null = null

  const pending = () => (agreed || ctx.quitting ? null : stillWorking(ctx))

  async function show({ keep, ...words }: Question) {
    const box = { kind: 'question' as const, ...words, buttons: ['Quit', keep], defaultIndex: 1, cancelIndex: 1 }
    agreed = (await ctx.desktop.dialogs.message(ctx.win, box).catch(() => 1)) === 0
    onScreen = null
    return agreed
  }

  ctx.mayQuit = () => !pending()

  ctx.askQuit = async () => {
    const question = pending()
    if (!question) return true
    onScreen ??= show(question)
    return onScreen
  }

  ctx.staysOpen = () => {
    agreed = false
  }

  ctx.app.on('before-quit', event => {
    if (ctx.mayQuit()) return
    event.preventDefault()
    void ctx.askQuit().then(yes => yes && ctx.app.quit())
  })
}
