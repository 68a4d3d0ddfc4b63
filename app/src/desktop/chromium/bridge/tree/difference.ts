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
  let after = 0
  while (after < most - at && before.charCodeAt(before.length - 1 - after) === now.charCodeAt(now.length - 1 - after))
    after++
  return { at, removed: before.length - at - after, text: now.slice(at, now.length - after) }
}
