import { execFile } from 'node:child_process'
import { afterEach, expect, test, vi } from 'vitest'
import { runTool } from './run-tool.ts'

vi.mock('node:child_process', { spy: true })
afterEach(() => {
  vi.useRealTimers()
})

test('a tool is given up that not even the system can end', async () => {
  vi.useFakeTimers()
  vi.mocked(execFile).mockReturnValueOnce({} as ReturnType<typeof execFile>)
  const result = runTool('llama-server', ['--list-devices'], { timeoutMs: 15_000 })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await result).toMatchObject({ stdout: '', failure: { killed: true, signal: 'SIGKILL' } })
})

test('what a tool wrote is given with its failure', async () => {
  const sh = (script: string, more = {}) => runTool('sh', ['-c', script], { timeoutMs: 20_000, ...more })
  expect(await sh('echo out; echo err >&2; exit 3')).toMatchObject({
    stdout: 'out\n',
    stderr: 'err\n',
    failure: { code: 3, killed: false },
  })
  expect(await sh('yes', { maxBytes: 1000 })).toMatchObject({ failure: { killed: false } })
  expect(await runTool('no-such-tool', [], { timeoutMs: 1000 })).toMatchObject({ failure: { code: 'ENOENT' } })
})
