/** Work under way, by the title that it is for, so that one Stop ends all of a title's. */
export function stoppable() {
  const live = new Map<AbortController, string>()

  return {
    async run<Made>(id: string, work: (signal: AbortSignal) => Promise<Made>) {
      const stop = new AbortController()
      live.set(stop, id)
      try {
        return await work(stop.signal)
      } finally {
        live.delete(stop)
      }
    },
    stop(id: unknown) {
      for (const [stop, its] of live) if (its === id) stop.abort()
    },
    stopAll() {
      for (const stop of live.keys()) stop.abort()
    },
  }
}
