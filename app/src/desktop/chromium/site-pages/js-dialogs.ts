import type { Page } from '../../page-types.ts'
import type { EventOf, Session } from '../connection.ts'
import type { Desk } from '../desk.ts'

/** The questions that a page's own scripts stop for. */
export async function answerDialog(
  desk: Desk,
  page: Page,
  session: Session,
  { type, message }: EventOf<'Page.javascriptDialogOpening'>,
) {
  const { windows } = desk
  const ask = (text: string, buttons: string[], detail?: string) =>
    windows.dialogs.message(windows.windowOf(page), {
      kind: 'question',
      message: text,
      detail,
      buttons,
      cancelIndex: 0,
    })
  // A view that the suite closes has nobody left to ask.
  let accept = type === 'beforeunload' && page.isDestroyed()
  try {
    if (type === 'alert') accept = (await ask(message, ['OK'])) === 0
    else if (type === 'confirm') accept = (await ask(message, ['Cancel', 'OK'])) === 1
    else if (type === 'beforeunload' && !accept)
      accept = (await ask('Leave this page?', ['Stay', 'Leave'], 'What you changed here may not be saved.')) === 1
  } catch (error) {
    desk.log(error)
  }
  session.tell('Page.handleJavaScriptDialog', { accept })
}
