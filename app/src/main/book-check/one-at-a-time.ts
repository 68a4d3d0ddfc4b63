/** Work of one key runs in the order it was given, each after the one before has ended, however it ended. */
export function oneAtATime() {
  const last = new Map<string, Promise<unknown>>()
  return <Made>(work: () => Promise<Made>, key = '') => {
    const made = (last.get(key) ?? Promise.resolve()).then(work)
    last.set(
      key,
      made.then(
        () => {},
        () => {},
      ),
    )
    return made
  }
}
