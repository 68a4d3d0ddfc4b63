// The studio site and parts of Local AI word some of their messages for the maker's older apps.

import { escapePattern } from '../../common/text.ts'
import { COMPANY_SITE, OLD_SITE, PRODUCT } from '../core/config.ts'

const domain = (site: string) => new URL(site).hostname.replace(/^www\./, '')

const OLDER_APP = 'Xandrel (?:Text|Manga|Audio)'
const OLDER_SITE = `(?:www\\.)?${escapePattern(domain(OLD_SITE))}`

const REWRITES = [
  ['Xandrel Text AI', `${PRODUCT} AI`],
  [`([Ii]n) the ${OLDER_APP} app, open Settings › Local AI(?: › Art)?`, `$1 ${PRODUCT}, open AI set-up`],
  [`the ${OLDER_APP} app`, PRODUCT],
  [OLDER_APP, PRODUCT],
  [`${OLDER_SITE}/download`, `${domain(COMPANY_SITE)}/download`],
  [OLDER_SITE, PRODUCT],
  // After a failure, that is what the suite's button reads.
  ['([Pp])ress Resume', '$1ress “Try again”'],
].map(([found, put]) => [new RegExp(found, 'g'), put] as const)

/** The sentence as the suite says it. */
export const words = (text: unknown) =>
  REWRITES.reduce((said, [found, put]) => said.replace(found, put), String(text ?? ''))
