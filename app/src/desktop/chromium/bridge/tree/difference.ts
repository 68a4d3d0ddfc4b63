/** What became of a text: whatever stands before and after the change is left out. */
export function difference(before: string, now: string) {
  const most = Math.min(before.length, now.length)
  let at = 0
  while (at < most && before.charCodeAt(at) === now.charCodeAt(at)) at++
  let after = 0
  while (after < most - at && before.charCodeAt(before.length - 1 - after) === now.charCodeAt(now.length - 1 - after))
    after++
  return { at, removed: before.length - at - after, text: now.slice(at, now.length - after) }
}
