import { expect, test, vi } from 'vitest'

test('the page gets its constants, requests and events, and nothing else', async () => {
  let hear: (message: unknown) => void = () => {}
  let qf: Record<string, never> & {
    on(channel: string, listener: unknown): () => void
    pathFor(file: unknown): Promise<string>
  }
  const asked: unknown[] = []
  vi.stubGlobal('desktop', {
    platform: 'linux',
    args: ['--qf-platform=darwin', '--qf-version=1.2.3'],
    on: (_: string, handler: typeof hear) => (hear = handler),
    expose: (_: string, members: typeof qf) => (qf = members),
    request: (...of: unknown[]) => asked.push(of),
    pathFor: () => {
      throw new Error('gone')
    },
  })
  const script = './bridge.ts'
  await import(script)
  expect(Object.keys(qf!).sort()).toEqual(['call', 'on', 'pathFor', 'platform', 'version'])
  expect(qf!).toMatchObject({ platform: 'darwin', version: '1.2.3' })
  ;(qf!.call as (...of: unknown[]) => void)('app.prefs', { sidebar: true })
  expect(asked).toEqual([['qf:call', 'app.prefs', [{ sidebar: true }]]])
  expect(await qf!.pathFor({})).toBe('')

  const heard: string[] = []
  const failed = vi.spyOn(console, 'error').mockImplementation(() => {})
  const off = qf!.on('nav', () => {
    heard.push('first')
    off()
    throw new Error('a listener of its own')
  })
  qf!.on('nav', (payload: string) => heard.push(payload))
  expect(qf!.on('nav', 'no function')).toBeTypeOf('function')
  hear({ channel: 'nav', payload: 'a' })
  hear({ channel: 'nav', payload: 'b' })
  hear({ channel: 'other', payload: 'c' })
  expect(heard).toEqual(['first', 'a', 'b'])
  expect(failed).toHaveBeenCalledOnce()
})
