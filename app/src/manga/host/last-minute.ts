const MINUTE = 60_000

/** Counts what a page may have only so many of in a minute. */
export function perMinute(most: number) {
  let times: number[] = []
  return {
    isUsedUp() {
      times = times.filter(at => Date.now() - at <= MINUTE)
      return times.length >= most
    },
    count: () => void times.push(Date.now()),
  }
}
