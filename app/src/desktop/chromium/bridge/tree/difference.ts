/** A place within a letter of two units, such as an emoji: no half of one can be written. */
const isWithin = (text: string, at: number) => at > 0 && (text.codePointAt(at - 1) ?? 0) > 0xffff

/**
 * What became of a text: whatever stands before and after the change is left out.
 * @param cursor where the writing ended: "the t" and "the the t" alone don't tell which "the " is new
 */
export function difference(before: string, now: string, cursor = now.length) {
  const most = Math.min(before.length, now.length)
  const rest = now.slice(cursor)
  const end = before.endsWith(rest) ? most - rest.length : most
  let at = 0
  while (at < end && before.charCodeAt(at) === now.charCodeAt(at)) at++
  if (isWithin(before, at) || isWithin(now, at)) at--
  let after = 0
  while (after < most - at && before.charCodeAt(before.length - 1 - after) === now.charCodeAt(now.length - 1 - after))
    after++
  if (isWithin(before, before.length - after) || isWithin(now, now.length - after)) after--
  return { at, removed: before.length - at - after, text: now.slice(at, now.length - after) }
}

export interface Change {
  at: number
  removed: number
  added: number
}

/** Where a place stands after changes of its text, which is so long now. The end stays the end. */
export function placeAfter(place: number, changes: readonly Change[], length: number) {
  let before = length - changes.reduce((sum, { removed, added }) => sum + added - removed, 0)
  let now = place
  for (const { at, removed, added } of changes) {
    const after = before + added - removed
    if (now >= before) now = after
    else if (now > at) now = Math.max(now - removed, at) + added
    before = after
  }
  return now
}
