/**
 * Drops answers that come too late: `const current = turns.take()` before asking, `if (!current()) return` after.
 * The next `take` or `end` makes every earlier turn past.
 */
export function takeTurns() {
  let now = 0
  return {
    take() {
      const mine = ++now
      return () => mine === now
    },
    end() {
      now++
    },
  }
}
