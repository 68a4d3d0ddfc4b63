// The shell page's only way to the main process.

import { eventsOver, startArgument } from './kit/bridging.ts'

async function pathFor(file: unknown) {
  try {
    return desktop.pathFor(file as File)
  } catch {
    return ''
  }
}

desktop.expose('qf', {
  platform: startArgument('qf-platform') ?? desktop.platform,
  version: startArgument('qf-version') ?? '',
  call: (method: unknown, ...args: unknown[]) => desktop.request('qf:call', String(method), args),
  on: eventsOver('qf:event'),
  pathFor,
})
