/** Listens as the last of all, so that it sees what the page made of an event. Events that a script made up don't count. */
export function afterPage<Name extends keyof WindowEventMap>(name: Name, run: (event: WindowEventMap[Name]) => void) {
  const last = (event: WindowEventMap[Name]) => event.isTrusted && run(event)
  const toEnd = () => {
    removeEventListener(name, last)
    addEventListener(name, last)
  }
  addEventListener(name, toEnd, { capture: true })
}
