/** Runs `work` with the arguments of the last call, `ms` after it. */
export function debounce<Args extends unknown[]>(work: (...args: Args) => unknown, ms: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  return (...args: Args) => {
    clearTimeout(timer)
    timer = setTimeout(work, ms, ...args)
  }
}
