// The shell page's only way to the main process.

type Listener = (payload: unknown) => void

const arg = (name: string) => desktop.args.find(text => text.startsWith(`--${name}=`))?.slice(name.length + 3)

const listeners = new Map<string, Set<Listener>>()

desktop.on('qf:event', message => {
  const { channel, payload } = message as { channel: string; payload: unknown }
  for (const listener of [...(listeners.get(channel) ?? [])]) {
    try {
      listener(payload)
    } catch (error) {
      console.error(error)
    }
  }
})

function on(channel: unknown, listener: unknown) {
  if (typeof listener !== 'function') return () => {}
  const name = String(channel)
  const heard = listeners.get(name) ?? new Set()
  listeners.set(name, heard.add(listener as Listener))
  return () => {
    heard.delete(listener as Listener)
  }
}

function pathFor(file: unknown) {
  try {
    return desktop.pathFor(file as File)
  } catch {
    return ''
  }
}

desktop.expose('qf', {
  platform: arg('qf-platform') ?? desktop.platform,
  version: arg('qf-version') ?? '',
  call: (method: unknown, ...args: unknown[]) => desktop.request('qf:call', String(method), args),
  on,
  pathFor,
})
