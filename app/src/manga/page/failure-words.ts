// How a message is told apart by its words alone, whoever shows it.

const anyOf = (...patterns: string[]) => new RegExp(patterns.join('|'), 'i')

/** Work was paused so that the computer stays usable. */
export const TRIPPED = anyOf('keep your computer responsive', 'running out of memory', 'ran (?:low|short) on memory')

/** Local AI stopped for lack of memory. */
export const MEMORY_WORDS = anyOf(
  TRIPPED.source,
  'memory ran (?:short|out)',
  'had no room for',
  '(?:not|isn.t) enough (?:free )?(?:memory|ram|graphics memory|video memory|vram)',
  '(?:out of|insufficient) memory',
  'needs more (?:free )?memory',
  '(?:unable|failed) to allocate',
)

/** Something went wrong, as against a hint that merely looks like an error. */
export const FAILURE = anyOf(
  'fail|couldn.?t|could not|error|not reach|network|refused|stopped|unexpected',
  '\\bHTTP \\d|timed? ?out|went wrong|not available|crash',
)
