import { inTime } from '../../common/time.ts'
import type { Page } from '../../desktop/types.ts'

const ANSWER_MS = 3000

/** An open book saves what is typed in it. */
const HOLDS_TYPED = `!location.pathname.endsWith('/write.php') &&
  [...document.querySelectorAll('textarea')].some(box => box.value !== box.defaultValue)`

/** Whether a page of Write holds text that is saved nowhere before its book begins: loaded anew, it would be empty. */
export const holdsTyped = async (page: Page) =>
  (await inTime(page.runScript(HOLDS_TYPED), ANSWER_MS).catch(() => false)) === true
