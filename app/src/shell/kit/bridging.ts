// For the bridge scripts of the suite's own pages; it runs beside the page, not in it.

type Listener = (payload: unknown) => void

/** The value of the view's start argument `--<name>=`. */
export const startArgument = (name: string) =>
  desktop.args.find(text => text.startsWith(`--${name}=`))?.slice(name.length + 3)

/** The page's `on` for the `{ channel, payload }` messages that come over `wire`. */
export function eventsOver(wire: string) {
  const listeners = new Map<string, Set<Listener>>()

  desktop.on(wire, message => {
    const { channel, payload } = message as { channel: string; payload: unknown }
    for (const listener of [...(listeners.get(channel) ?? [])]) {
      try {
        listener(payload)
      } catch (error) {
        console.error(error)
      }
    }
  })

  return (channel: unknown, listener: unknown) => {
    if (typeof listener !== 'function') return () => {}
    const name = String(channel)
    const heard = listeners.get(name) ?? new Set()
    listeners.set(name, heard.add(listener as Listener))
    return () => {
      heard.delete(listener as Listener)
    }
  }
}
