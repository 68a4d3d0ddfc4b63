import { inTime } from '../../common/time.ts'
import type { Page } from '../../desktop/types.ts'

const ANSWER_MS = 3000

/** An open book saves what is typed in it. */
const HOLDS_TYPED = `!location.pathname.endsWith('/write.php') &&
  [...document.querySelectorAll('textarea')].some(box => box.value !== box.defaultValue)`

/** Whether a page of Write holds text that is saved nowhere before its book begins: loaded anew, it would be empty. */
export const holdsTyped = async (page: Page) =>
  (await inTime(page.runScript(HOLDS_TYPED), ANSWER_MS).catch(() => false)) === true

export const IS_WRITING = String.raw`/(?:Writing|Rewriting|Drafting) Chapter \d|Stop generation/.test(document.body.innerText)`

/** Whether the AI writes in a page of Write: loaded anew, it might stop. One that can't tell may be at it. */
export const isWriting = async (page: Page) =>
  (await inTime(page.runScript(IS_WRITING), ANSWER_MS).catch(() => true)) !== false

const HELD_ID = 'qf-saving'

/** Puts a note over the page that nobody can type past. Answers whether there was none yet. */
export const holding = (words: string) => `(() => {
  if (document.getElementById('${HELD_ID}')) return false
  const note = document.createElement('dialog')
  note.id = '${HELD_ID}'
  note.setAttribute('closedby', 'none')
  note.textContent = ${JSON.stringify(words)}
  document.body.append(note)
  note.showModal()
  return true
})()`
/** Closed first: only then is the person back at the words they were typing. */
export const RELEASE = `(note => {
  note?.close()
  note?.remove()
})(document.getElementById('${HELD_ID}'))`
