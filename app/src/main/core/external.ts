import { appendFileSync } from 'node:fs'
import type { Desktop } from '../../desktop/types.ts'
import { parse } from './link-policy.ts'

/** The one way out of the suite: https and mailto addresses, in the system's own programs. */
export function opener({ app, files }: Desktop) {
  // Tests of a whole copy must not open a browser.
  const list = app.isPackaged ? '' : process.env.QF_QA_OPEN_LOG
  return (address: unknown) => {
    const url = parse(address)
    if (url?.protocol !== 'https:' && url?.protocol !== 'mailto:') return false
    if (!list) files.openAddress(url.href).catch(() => {})
    else
      try {
        appendFileSync(list, `${url.href}\n`)
      } catch {}
    return true
  }
}
