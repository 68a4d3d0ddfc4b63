// An idea typed on Write's Home, put into the box of the site's start page as if it had been typed there.

import type { Page } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import { isSite } from '../core/link-policy.ts'

const START_PAGE = '/dashboard/start.php'
const LONGEST = 20_000

/** Runs in the page. Short ideas are left for the person to go on with; longer ones start at once. */
export const ideaScript = (idea: string) => `(() => {
  const idea = ${JSON.stringify(idea)}
  const box = document.querySelector('textarea#xtSsPremiseText')
  if (!box) return 'none'
  // The page may watch its own property: the element kind's setter is what typing uses.
  Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value').set.call(box, idea)
  for (const name of ['input', 'change']) box.dispatchEvent(new Event(name, { bubbles: true }))
  box.focus()
  const button = document.querySelector('#xtSsPremiseBtn')
  if (!button || button.disabled || idea.trim().length < 12) return 'filled'
  setTimeout(() => button.disabled || button.click(), 250)
  return 'sent'
})()`

/** Whether the box has all of it. */
export async function writeIdea({ logger }: Context, page: Page, idea: string) {
  const address = page.address()
  if (!isSite(address) || new URL(address).pathname !== START_PAGE) return false
  const answer = await page.runScript(ideaScript(idea.slice(0, LONGEST)))
  if (answer === 'none') logger.log('info', 'window', 'The start page had no idea box.')
  return (answer === 'filled' || answer === 'sent') && idea.length <= LONGEST
}
