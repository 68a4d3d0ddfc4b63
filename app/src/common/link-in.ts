const ANY = `[^\\s<>"'\`]`
const LINK = new RegExp(
  [
    `\\bhttps?://${ANY}+`,
    // At most 40 labels of at most 63 characters, as in real names: an endless row of dots costs no time.
    `\\b(?:www\\.)?(?:[a-z0-9-]{1,63}\\.){1,40}[a-z]{2,63}/${ANY}*`,
    `\\bwww\\.(?:[a-z0-9-]{1,63}\\.){1,40}[a-z]{2,63}\\b`,
  ].join('|'),
  'gi',
)
const MOST_WORDS = 40

/**
 * The web page meant by a link typed with a few words round it, else null: a long text that holds a link is a
 * book, not a link.
 */
export function linkIn(typed: string): string | null {
  const text = typed.trim()
  if (!text || text.length > 2000) return null
  const links = text.match(LINK)
  if (!links) return null
  const words = text.replace(LINK, ' ').match(/[\p{L}\p{N}]+/gu) ?? []
  if (words.length > MOST_WORDS) return null
  const link = links[0].replace(/[.,;:!?)\]}»”’]+$/, '')
  const address = /^https?:\/\//i.test(link) ? link : `https://${link}`
  return URL.canParse(address) ? new URL(address).href : null
}
