import { afterAll, expect, test, vi } from 'vitest'
import type { AudioBridge } from '../host/table.ts'

afterAll(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('the page asks over one channel and hears over one, whatever its listeners do', async () => {
  const host = { args: ['--xa-platform=win32', '--qf-embedded=1'], expose: vi.fn(), on: vi.fn(), request: vi.fn() }
  vi.stubGlobal('desktop', host)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await import('./bridge.ts')
  const xa: AudioBridge = host.expose.mock.calls[0][1]
  const [[wire, tell]] = host.on.mock.calls

  void xa.call('project.get', 'p1')
  expect([wire, xa.platform, xa.embedded]).toEqual(['xa:event', 'win32', true])
  expect(host.request).toHaveBeenCalledWith('xa:call', 'project.get', ['p1'])

  const heard: string[] = []
  const off = xa.on('prefs', () => {
    off()
    heard.push('once')
    throw new Error('A fault of the page’s.')
  })
  xa.on('prefs', ({ engine }) => heard.push(engine))
  for (const engine of ['edge', 'kokoro']) tell({ channel: 'prefs', payload: { engine } })
  expect(heard).toEqual(['once', 'edge', 'kokoro'])
})
