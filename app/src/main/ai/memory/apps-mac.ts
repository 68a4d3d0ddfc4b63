// The apps of a Mac, by bundle. They are told to quit through AppleScript, which is the Quit of their own menu.

import { posix } from 'node:path'
import type { QuitResult } from '../../../local-ai/memory-page/memory-state.ts'
import type { RunTool } from '../../../local-ai/run-tool.ts'
import { type AppSystem, ancestorsOf, appGroups, runWith } from './app-groups.ts'
import { MAC_KEEP } from './app-names.ts'

const SYSTEM_BUNDLE = /^\/System\/Library\/|^\/Library\/Apple\/|\/(?:CoreServices|PrivateFrameworks|Frameworks)\//

/** The outermost: an app inside another's bundle counts as that one. '' when there is none. */
export const bundleOf = (path: string) => /^.*?\.app(?=\/|$)/.exec(path)?.[0] ?? ''

export function parseTopSize(text: string) {
  const [, figure = '', unit = 'B'] = /^\s*([\d.]+)([BKMGT])?/i.exec(text) ?? []
  return Math.round((Number.parseFloat(figure) || 0) * 1024 ** 'BKMGT'.indexOf(unit.toUpperCase()))
}

/** As Activity Monitor counts, with what macOS has compressed. */
function sizesIn(top: string) {
  const table = top.split(/^[ \t]*PID[ \t]+MEM.*$/m)[1] ?? ''
  return new Map([...table.matchAll(/^[ \t]*(\d+)[ \t]+(\S+)/gm)].map(([, pid, size]) => [+pid, parseTopSize(size)]))
}

function processesIn(ps: string, sizes: ReadonlyMap<number, number>) {
  const lines = [...ps.matchAll(/^[ \t]*(\d+)[ \t]+(\d+)[ \t]+(-?\d+)[ \t]+(\d+)[ \t]+(\S.*)$/gm)]
  return lines.map(([, pid, ppid, uid, rss, path]) => ({
    pid: +pid,
    ppid: +ppid,
    uid: +uid,
    bytes: sizes.get(+pid) || +rss * 1024,
    bundle: bundleOf(path.trim()),
  }))
}

const fileName = (bundle: string) => posix.basename(bundle, '.app')
const fromItsMenu = (name: string) => `Quit ${name} from its menu (${name} › Quit)`

function whyNotQuit(said: string, name: string): QuitResult {
  if (/-1743|not allowed|Not authorized/i.test(said)) {
    const message = `macOS did not let Quillane Forge ask ${name} to quit. Quit it from its menu, or allow it in System Settings › Privacy & Security › Automation.`
    return { ok: false, needsPermission: true, message }
  }
  if (/-128|cancel/i.test(said))
    return { ok: false, message: `${name} did not quit: it was cancelled in ${name} (it may have unsaved work).` }
  if (/-1712|timed out/i.test(said))
    return { ok: false, message: `${name} is asking you something before it quits. Switch to it to answer.` }
  return { ok: false, message: `${fromItsMenu(name)}.` }
}

export function macApps(runTool: RunTool, { isMacStore = false, uid = process.getuid?.() } = {}): AppSystem {
  const run = runWith(runTool)
  const names = new Map<string, string>()

  async function output(program: string, ...args: string[]) {
    const { stdout, failure } = await run(program, args)
    return failure ? '' : stdout
  }

  const plistValue = async (bundle: string, key: string) =>
    (await output('/usr/bin/plutil', '-extract', key, 'raw', '-o', '-', `${bundle}/Contents/Info.plist`)).trim()

  async function bundleName(bundle: string) {
    const known = names.get(bundle)
    if (known) return known
    const own = (await plistValue(bundle, 'CFBundleDisplayName')) || (await plistValue(bundle, 'CFBundleName'))
    const name = /^[^\0-\x1f]{1,60}$/.test(own) ? own : fileName(bundle)
    names.set(bundle, name)
    return name
  }

  return {
    async list(own) {
      const [ps, top] = await Promise.all([
        output('ps', '-axo', 'pid=,ppid=,uid=,rss=,comm='),
        output('top', '-l', '1', '-stats', 'pid,mem', '-n', '400'),
      ])
      const processes = processesIn(ps, sizesIn(top))
      const parents = new Map(processes.filter(({ pid }) => pid > 1).map(one => [one.pid, one]))
      const groups = appGroups()
      for (const one of processes) {
        const line = [one, ...ancestorsOf(one, parents, 12)]
        if (one.pid === process.ppid || line.some(({ pid }) => own.has(pid))) continue
        // A program outside any bundle, such as a model server, counts as the app that started it.
        const path = line.find(({ bundle }) => bundle)?.bundle
        if (!path || one.uid !== uid || SYSTEM_BUNDLE.test(path) || MAC_KEEP.test(fileName(path)))
          groups.addOther(one.bytes)
        else groups.add({ id: `mac:${path}`, name: '', path, canQuit: true }, one.pid, one.bytes)
      }
      const list = groups.list()
      for (const app of list.apps) app.name = await bundleName(app.path)
      return list
    },

    async askToQuit({ name, path }) {
      if (isMacStore) return { ok: false, message: `${fromItsMenu(name)}, or press Command-Q in it.` }
      const id = await plistValue(path, 'CFBundleIdentifier')
      // It becomes part of a script.
      if (!/^[\w.-]+$/.test(id)) return whyNotQuit('', name)
      const script = ['with timeout of 25 seconds', `tell application id "${id}" to quit`, 'end timeout']
      const { stderr, failure } = await run(
        '/usr/bin/osascript',
        script.flatMap(line => ['-e', line]),
        30_000,
      )
      // The failure's message repeats the command, and an app's id may hold any of the words looked for.
      return failure && whyNotQuit(`${stderr} ${failure.message}`.replaceAll(id, ''), name)
    },

    async show({ path }) {
      await run('/usr/bin/open', ['-a', path])
      return true
    },
  }
}
