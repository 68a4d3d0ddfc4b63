// A sample of a chapter's wording, small enough to keep: it tells a slight edit from a rewrite.

/** FNV-1a. Signatures are stored, so this must never change. */
function hashOf(text: string) {
  let hash = 2_166_136_261
  for (const character of text) hash = Math.imul(hash ^ character.charCodeAt(0), 16_777_619)
  return hash >>> 0
}

/** About one in eight of its runs of three words. */
export function wordSig(text: string) {
  const words = text.toLowerCase().match(/[\p{L}\p{Nd}'’]{1,100000}/gu) ?? []
  const kept = new Set<string>()
  for (let at = 2; at < words.length; at++) {
    const hash = hashOf(`${words[at - 2]} ${words[at - 1]} ${words[at]}`)
    if (hash % 8 === 0) kept.add(hash.toString(36))
  }
  return [...kept]
}

export function sigShare(old: readonly string[], now: readonly string[]) {
  const held = new Set(old)
  return now.length ? now.filter(entry => held.has(entry)).length / Math.max(old.length, now.length) : 0
}
