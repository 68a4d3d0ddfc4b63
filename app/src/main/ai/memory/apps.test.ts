import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { RunTool, ToolFailure } from '../../../local-ai/run-tool.ts'
import { MIB } from '../../../local-ai/units.ts'
import type { AppList } from './app-groups.ts'
import { appLister } from './apps.ts'
import { linuxApps } from './apps-linux.ts'
import { macApps, parseTopSize } from './apps-mac.ts'
import { windowsApps } from './apps-windows.ts'

afterEach(() => void vi.useRealTimers())

function folder() {
  const made = mkdtempSync(join(tmpdir(), 'apps-'))
  onTestFinished(() => rmSync(made, { recursive: true, force: true }))
  return made
}

/** Sizes in MB; "!" marks an app without Quit. */
const brief = ({ apps, otherBytes }: AppList) => [
  ...apps.map(({ name, bytes, canQuit }) => `${name} ${bytes / MIB}${canQuit ? '' : '!'}`),
  `other ${otherBytes / MIB}`,
]

/** Made-up process ids lie above any real one. */
const P = 5_000_000

/** A tool that answers by the first key found in its command line. */
function tools(answers: Record<string, string>, failing: Record<string, string> = {}) {
  return vi.fn<RunTool>(async (program, args) => {
    const line = [program, ...args].join(' ')
    const find = (table: object) => Object.entries(table).find(([key]) => line.includes(key))?.[1]
    const stderr = find(failing)
    const failure = stderr === undefined ? null : ({ message: `Command failed: ${line}` } as ToolFailure)
    return { stdout: find(answers) ?? '', stderr: stderr ?? '', failure }
  })
}

test('Linux: apps by program; the system, containers and the suite are never offered', async () => {
  const proc = folder()
  const table: [pid: number, ppid: number, name: string, exe: string, mb: number, uid?: number][] = [
    [process.ppid, 1, 'gnome-shell', '/usr/bin/gnome-shell', 900],
    [process.pid, process.ppid, 'forge', '/opt/forge', 500],
    [P + 1, process.pid, 'chromium', '/usr/lib/chromium', 500],
    [P + 2, P + 1, 'chromium', '/usr/lib/chromium', 500],
    [P + 3, P + 2, 'chromium', '/usr/lib/chromium', 500],
    [P + 4, 1, 'forge', '/old/forge (deleted)', 500],
    [P + 5, 1, 'python3', '/usr/bin/python3', 500],
    [P + 10, process.ppid, 'firefox', '/usr/lib/firefox', 400],
    [P + 11, P + 10, 'Isolated Web Co', '/usr/lib/firefox (deleted)', 300],
    [P + 20, 1, 'bash', '/bin/bash', 1],
    [P + 21, P + 20, 'constructor', '/home/ada/constructor', 200],
    [P + 30, 1, 'containerd-shim', '/usr/bin/containerd-shim-runc-v2', 2, 0],
    [P + 31, P + 30, 'postgres', '/usr/bin/postgres', 4000],
    [P + 40, 1, 'krita', '/usr/bin/krita', 10, 0],
    [P + 41, 1, 'kded6', '/usr/bin/kded6', 20],
    [P + 42, 1, 'hidden', '', 40],
    [P + 50, 1, 'small', '/usr/bin/small', 149],
  ]
  for (const [pid, ppid, name, exe, mb, uid = 1000] of table) {
    mkdirSync(join(proc, `${pid}`))
    const status = `Name:\t${name}\nTracerPid:\t0\nPPid:\t${ppid}\nUid:\t${uid}\t0\t0\t0\nVmRSS:\t  ${mb * 1024} kB\n`
    writeFileSync(join(proc, `${pid}/status`), status)
    if (exe) symlinkSync(exe, join(proc, `${pid}/exe`))
  }
  mkdirSync(join(proc, `${P + 60}`))
  const list = (more: object) =>
    appLister(linuxApps({ proc, uid: 1000, selfExe: '/opt/forge', env: { DISPLAY: ':0' }, ...more }), () => [P + 5, 0])
      .list()
      .then(brief)
  expect(await list({})).toEqual(['Firefox 700', 'Constructor 200!', 'other 4073'])
  expect(await list({ env: {}, selfExe: '/usr/bin/node' })).toContain('Forge 500!')
  expect(await list({ proc: join(proc, 'none') })).toEqual(['other 0'])
})

test.runIf(process.platform === 'linux')('Linux: a real process is asked to quit, and goes', async () => {
  const name = `napper-${process.pid}`
  const program = join(folder(), name)
  copyFileSync('/bin/sleep', program)
  const child = spawn(program, ['60'])
  onTestFinished(() => void child.kill())
  await once(child, 'spawn')
  const everything = await appLister(linuxApps(), () => []).list({ minBytes: 0, limit: 9999 })
  expect(everything.apps.flatMap(({ pids }) => pids)).not.toContain(child.pid)

  // As a child of this process it is never offered: seen alone, and with nothing named as the suite's own, it is.
  const proc = folder()
  symlinkSync(`/proc/${child.pid}`, join(proc, `${child.pid}`))
  const system = linuxApps({ proc, env: { DISPLAY: ':0' } })
  const lister = appLister({ ...system, list: () => system.list(new Set()) }, () => [])
  expect(await lister.quitApp(`linux:${name}`)).toEqual({ ok: true, gone: true })
  expect(child.signalCode).toBe('SIGTERM')
})

const MAC = {
  'ps -axo': [
    `${P + 1} 1 501 102400 /Applications/Big Browser.app/Contents/MacOS/Big Browser`,
    ` ${P + 2} ${P + 1} 501 204800 /Applications/Big Browser.app/Contents/Frameworks/Helper.app/Contents/MacOS/Helper `,
    `${P + 3} 1 501 1024 /Applications/Models.app/Contents/MacOS/Models`,
    `${P + 4} ${P + 3} 501 1024 /Users/ada/.models/server`,
    `${P + 5} 1 501 1024 /usr/local/bin/tool`,
    `${P + 6} 1 501 2048 /System/Library/CoreServices/Finder.app/Contents/MacOS/Finder`,
    `${P + 7} 1 0 4096 /Applications/Theirs.app/Contents/MacOS/Theirs`,
    `${process.pid} 1 501 999999 /Applications/Forge.app/Contents/MacOS/Forge`,
    `${P + 8} ${process.pid} 501 999999 /Applications/Forge.app/Contents/Resources/sd-cli`,
    'not a process',
  ].join('\n'),
  'top -l': `Processes: 9 total\n${P + 1} 9G\n\nPID    MEM\n${P + 4}  8154M+\n${P + 2} 0B\n`,
  'CFBundleName raw -o - /Applications/Big': 'Browser\n',
  'CFBundleDisplayName raw -o - /Applications/Models': 'Two\nlines',
  'CFBundleIdentifier raw -o - /Applications/Big': 'example.cancel-128.browser\n',
  'CFBundleIdentifier raw -o - /Applications/Models': 'x" to do shell script "y',
}
const BROWSER = 'mac:/Applications/Big Browser.app'

test('macOS: apps by their outermost bundle, with what they started', async () => {
  const lister = appLister(macApps(tools(MAC), { uid: 501 }), () => [])
  expect(brief(await lister.list())).toEqual(['Models 8155', 'Browser 300', 'other 7'])
  expect(['1.2G', '886m', ' 512K', '8154M+', '7', ''].map(parseTopSize)).toEqual([
    1288490189, 929038336, 524288, 8550088704, 7, 0,
  ])
})

test.each([
  ['Not authorized to send Apple events (-1743)', /^macOS did not let Quillane Forge ask Browser to quit/],
  ['User canceled. (-128)', /^Browser did not quit: it was cancelled in Browser/],
  ['AppleEvent timed out. (-1712)', /^Browser is asking you something/],
  ['Something else', /^Quit Browser from its menu \(Browser › Quit\)\.$/],
])('macOS: a quit that ends in "%s"', async (said, message) => {
  const lister = appLister(macApps(tools(MAC, { osascript: said }), { uid: 501 }), () => [])
  expect(await lister.quitApp(BROWSER)).toMatchObject({ ok: false, message: expect.stringMatching(message) })
})

test('macOS: no script runs with a strange identifier, or in the store’s build', async () => {
  const run = tools(MAC)
  const quit = (id: string, isMacStore: boolean) =>
    appLister(macApps(run, { uid: 501, isMacStore }), () => []).quitApp(id)
  expect((await quit('mac:/Applications/Models.app', false)).message).toBe('Quit Models from its menu (Models › Quit).')
  expect((await quit(BROWSER, true)).message).toMatch(/or press Command-Q in it\.$/)
  expect(await quit('mac:/Applications/Gone.app', false)).toEqual({ ok: true, gone: true })
  expect(run.mock.calls.map(([program]) => program)).not.toContain('/usr/bin/osascript')
})

const windowsProcess = (Id: number, ProcessName: string, mb: number, more: object = {}) => ({
  ...{ Id: P + Id, ProcessName, Path: `C:\\Apps\\${ProcessName}.exe`, Description: null },
  ...{ WorkingSet64: mb * MIB, SessionId: 1, Win: 0, ...more },
})

const onWindows = (output: unknown) => {
  const run = tools({ 'ConvertTo-Json': typeof output === 'string' ? output : `\ufeff${JSON.stringify(output)}\r\n` })
  return { run, ...appLister(windowsApps(run, 'C:\\WINDOWS'), () => [P + 9]) }
}

test('Windows: apps by process name; only those with a window can be quit, and none is forced', async () => {
  const { list, quitApp, run } = onWindows([
    windowsProcess(1, 'chrome', 200),
    windowsProcess(2, 'Chrome', 300, { Win: 1 }),
    windowsProcess(3, 'syncd', 160, { Description: ' Cloud Sync ' }),
    windowsProcess(4, 'notepad', 1, { Path: 'C:\\Windows\\notepad.exe' }),
    windowsProcess(5, 'service', 2, { SessionId: 0 }),
    windowsProcess(6, 'SecurityHealthSystray', 4),
    windowsProcess(7, 'hidden', 8, { Path: null }),
    windowsProcess(9, 'llama-server', 9000),
    null,
  ])
  expect(brief(await list())).toEqual(['Google Chrome 500', 'Cloud Sync 160!', 'other 15'])
  expect(brief(await onWindows(windowsProcess(1, 'alone', 200)).list())).toEqual(['alone 200!', 'other 0'])
  expect(brief(await onWindows('[{"Id":').list())).toEqual(['other 0'])
  expect((await quitApp('win:syncd')).message).toBe('Cloud Sync can only be closed from its own window.')

  vi.useFakeTimers()
  const asked = quitApp('win:chrome')
  await vi.advanceTimersByTimeAsync(8_000)
  expect(await asked).toMatchObject({ ok: true, gone: false, message: expect.stringMatching(/has not quit yet/) })
  const commands = run.mock.calls.map(([, args]) => args.at(-1)!).filter(command => !command.includes('Json'))
  expect(commands).toEqual([expect.stringMatching(`Get-Process -Id ${P + 2} .*CloseMainWindow`)])
})
