import { cutText } from '../../../common/given.ts'
import type { Page } from '../../page-types.ts'
import type { EventOf, Session } from '../connection.ts'
import type { Desk } from '../desk.ts'

type Question = EventOf<'Page.javascriptDialogOpening'>

/** What a page asked of late. */
interface Asked {
  at: number
  /** The person wants to hear no more of it. */
  isEnded: boolean
  /** Questions that nobody heard, and when the last count of them began. */
  unheard: number
  since: number
}

const LONGEST = 2_000
/** A page that kept quiet for so long may ask again. */
const QUIET_MS = 60_000
/** So many at once, each so soon after the last, come from a script that never ends by itself. */
const ENDLESS = { questions: 50, apartMs: 60 }

const asked = new WeakMap<Page, Asked>()

function sayer(address: string) {
  const host = URL.canParse(address) ? new URL(address).host : ''
  return `${host || 'This page'} says`
}

/** Whether the person agrees. What a site says stands under its address, or it could speak as the suite. */
async function hear(desk: Desk, page: Page, session: Session, { type, url, message }: Question) {
  const last = asked.get(page)
  const before = last && Date.now() - last.at < QUIET_MS ? last : null
  if (before?.isEnded) {
    before.at = Date.now()
    if (++before.unheard < ENDLESS.questions) return false
    // As long as it runs, the page can't be led elsewhere either.
    if (before.at - before.since < ENDLESS.questions * ENDLESS.apartMs) session.tell('Page.crash')
    Object.assign(before, { unheard: 0, since: before.at })
    return false
  }
  const buttons = type === 'alert' ? ['OK'] : ['Cancel', 'OK']
  const yes = buttons.length - 1
  const { dialogs, windowOf } = desk.windows
  const answer = await dialogs.message(windowOf(page), {
    kind: 'question',
    message: sayer(url),
    detail: cutText(message, LONGEST),
    buttons: before ? [...buttons, 'No more messages'] : buttons,
    cancelIndex: 0,
  })
  asked.set(page, { at: Date.now(), isEnded: answer > yes, unheard: 0, since: Date.now() })
  return answer === yes
}

async function mayLeave({ windows }: Desk, page: Page) {
  // A view that the suite closes has nobody left to ask.
  if (page.isDestroyed()) return true
  const answer = await windows.dialogs.message(windows.windowOf(page), {
    kind: 'question',
    message: 'Leave this page?',
    detail: 'What you changed here may not be saved.',
    buttons: ['Stay', 'Leave'],
    cancelIndex: 0,
  })
  return answer === 1
}

/** The questions that a page's own scripts stop for. */
export async function answerDialog(desk: Desk, page: Page, session: Session, question: Question) {
  let accept = false
  try {
    if (question.type === 'beforeunload') accept = await mayLeave(desk, page)
    else if (question.type !== 'prompt') accept = await hear(desk, page, session, question)
  } catch (error) {
    desk.log(error)
  }
  session.tell('Page.handleJavaScriptDialog', { accept })
}
