/** Milliseconds without a picture after which a page is taken to rest. */
const REST = 200
/** Pictures in a row that the engine may have sent without waiting for word of them. */
const UNASKED = 3
const TRIES = 6

export interface LastPicture {
  /** The page looks, or is about to look, different. */
  expect(): void
  came(): void
  end(): void
}

/**
 * The engine now and then keeps a picture to itself: the last one of a movement while word of earlier ones is still
 * under way, or the first one of a page that is just being made. So once a page rests after a change, its picture
 * is asked for once more, and again until one came.
 */
export function lastPicture(ask: () => void): LastPicture {
  let timer: NodeJS.Timeout | undefined
  let isAsked = false
  let tries = 0
  let inRow = 0
  let cameAt = 0

  function wait() {
    clearTimeout(timer)
    timer = setTimeout(
      () => {
        if (tries++ === TRIES) return
        isAsked = true
        ask()
        wait()
      },
      REST * 2 ** tries,
    )
    timer.unref()
  }

  function expect() {
    isAsked = false
    tries = 0
    wait()
  }

  return {
    expect,
    came() {
      const now = performance.now()
      inRow = now - cameAt > REST ? 1 : inRow + 1
      cameAt = now
      if (isAsked) {
        isAsked = false
        inRow = 0
        clearTimeout(timer)
      } else if (inRow >= UNASKED) expect()
    },
    end() {
      clearTimeout(timer)
      isAsked = false
    },
  }
}
