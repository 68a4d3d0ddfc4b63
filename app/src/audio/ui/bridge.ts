// The audiobook page's only way to the main process: `window.xa`, typed as `AudioBridge` in the host's table.

import { eventsOver, startArgument } from '../../shell/kit/bridging.ts'

desktop.expose('xa', {
  call: (method: unknown, ...args: unknown[]) => desktop.request('xa:call', String(method), args),
  on: eventsOver('xa:event'),
  platform: startArgument('xa-platform') ?? '',
  embedded: startArgument('qf-embedded') === '1',
})
