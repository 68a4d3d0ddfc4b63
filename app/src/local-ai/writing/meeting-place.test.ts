import { mkdtempSync, renameSync, rmSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { writerFolder } from '../../../stand-ins/engines/llama-server.ts'
import { insideEngines } from '../../../stand-ins/engines/llama-server-inside.ts'
import { hooks } from '../computer/guard.ts'
import type { RunTool } from '../run-tool.ts'
import { leaveSocket, socketPlace } from './meeting-place.ts'
import { TextEngine } from './text-engine.ts'

const SECRET = { messages: [{ role: 'user', content: 'say the last chapter' }] }

beforeEach(() => {
  hooks.reader = () => ({ totalGB: 32, availableGB: 28, pressure: 'ok', freePct: null })
})
afterEach(() => {
  hooks.reader = null
})

test.each(['linux', 'darwin'])('on %s only this user can reach the engine', platform => {
  const folder = mkdtempSync(join(tmpdir(), 'short-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // The system refuses a longer path.
  for (const place of [folder, `/tmp/${'x'.repeat(90)}`]) {
    const sockets = [socketPlace(platform, place), socketPlace(platform, place)]
    expect(new Set(sockets).size).toBe(2)
    for (const socket of sockets) {
      expect(statSync(dirname(socket)).mode & 0o777).toBe(0o700)
      expect(Buffer.byteLength(socket)).toBeLessThanOrEqual(100)
      leaveSocket(socket)
      expect(() => statSync(dirname(socket))).toThrow()
    }
  }
})

/** The writing engine on Windows, whose port another program may be quicker to take. */
function onWindows(taken: boolean) {
  const folder = writerFolder(['win32-x64-cpu'])
  const program = join(folder.resourcesDir, 'llama-engine', 'win32-x64-cpu', 'llama-server')
  renameSync(program, `${program}.exe`)
  const inside = insideEngines()
  const heard: (string | undefined)[] = []
  const thief = createServer((request, answer) => {
    heard.push(request.url, request.headers.authorization)
    answer.end('{"status":"ok"}')
  })
  const run: RunTool = async () => {
    const port = (place: string, id: number) =>
      `  TCP    ${place}         0.0.0.0:0              ABHÖREN         ${id}\r\n`
    const holder = taken ? 4_321 : engine.proc!.pid!
    return { stdout: port('0.0.0.0:135', 900) + port(`127.0.0.1:${engine.port}`, holder), stderr: '', failure: null }
  }
  const engine: TextEngine = new TextEngine({
    ...folder,
    platform: 'win32',
    arch: 'x64',
    run,
    spawn(...launch) {
      if (taken) thief.listen(engine.port, '127.0.0.1')
      return inside.spawn(...launch)
    },
  })
  onTestFinished(async () => {
    await engine.stop()
    thief.close()
    folder.remove()
  })
  return { engine, writer: folder.writer('a', { ms: 50 }), heard }
}

test('on Windows the engine is spoken to once the port is known to be its own', async () => {
  const { engine, writer } = onWindows(false)
  await engine.ensure(writer)
  expect((await engine.chat(writer, SECRET)).text).toBe('the last chapter')
})

test('whoever takes the engine’s port first hears nothing', async () => {
  const { engine, writer, heard } = onWindows(true)
  await expect(engine.ensure(writer)).rejects.toMatchObject({ code: 'load' })
  expect(heard).toEqual([])
})
