// How much of an audiobook is recorded, as its own page, Home and the Library say it.

/** In the place of that. */
export const SAVED_BY_NEWER = 'Saved by a newer version'

/** A whole percentage; 0 of nothing, and 100 only of all. */
export function percent(done: number | null | undefined, of: number | null | undefined) {
  if (!of) return 0
  const share = Math.round(((done || 0) / of) * 100)
  return (done || 0) < of ? Math.min(99, share) : share
}

/** Null when it is not known. */
export function recordedShare(progress?: { lines: number; done: number } | null) {
  if (!progress?.lines) return null
  const pct = percent(progress.done, progress.lines)
  const begun = progress.done ? 'Under 1% recorded' : 'Not recorded yet'
  return { pct, words: pct >= 100 ? 'Recorded' : pct ? `${pct}% recorded` : begun }
}
