// The apps of Windows, by process name. An app is asked to close its main window, as its own close button does.

import { parseJson } from '../../../common/files/json.ts'
import { isRecord, stringOf } from '../../../common/values.ts'
import { powerShell, type RunTool } from '../../../local-ai/run-tool.ts'
import { type AppGroup, type AppSystem, appGroups, runWith } from './app-groups.ts'
import { FRIENDLY, WIN_KEEP } from './app-names.ts'

const SLOW_MS = 15_000

const ALL_PROCESSES =
  // Without it names and paths come in the console's own code page.
  '[Console]::OutputEncoding = [Text.Encoding]::UTF8; ' +
  'Get-Process | Select-Object Id,ProcessName,Path,Description,WorkingSet64,SessionId,' +
  "@{n='Win';e={if ($_.MainWindowHandle -ne 0) {1} else {0}}} | ConvertTo-Json -Compress"

const FOREGROUND =
  'Add-Type -Namespace Native -Name Windows -MemberDefinition ' +
  `'[DllImport("user32.dll")] public static extern bool SetForegroundWindow(IntPtr window);'`

/** Only whole numbers go into a command; up to 4 they are the system's. */
const withWindow = ({ winPids }: AppGroup) => winPids.filter(pid => Number.isInteger(pid) && pid > 4).join(',')

export function windowsApps(runTool: RunTool, systemRoot = process.env.SystemRoot || 'C:\\Windows'): AppSystem {
  const run = (command: string, timeoutMs?: number) =>
    runWith(runTool)('powershell.exe', powerShell(`$ErrorActionPreference = 'SilentlyContinue'; ${command}`), timeoutMs)

  return {
    async list(own) {
      const { stdout } = await run(ALL_PROCESSES, SLOW_MS)
      const groups = appGroups()
      // One process alone comes as an object.
      for (const one of [parseJson(stdout.trim())].flat().filter(isRecord)) {
        const pid = Number(one.Id)
        const program = stringOf(one.ProcessName)
        const path = stringOf(one.Path)
        const bytes = Number(one.WorkingSet64) || 0
        if (own.has(pid) || pid === process.ppid) continue
        const inWindows = path.toLowerCase().startsWith(systemRoot.toLowerCase())
        if (!path || one.SessionId === 0 || inWindows || WIN_KEEP.test(program)) {
          groups.addOther(bytes)
          continue
        }
        const name = FRIENDLY.get(program) || stringOf(one.Description).trim() || program
        const group = groups.add({ id: `win:${program.toLowerCase()}`, name, path, canQuit: false }, pid, bytes)
        if (!one.Win) continue
        group.winPids.push(pid)
        group.canQuit = true
      }
      return groups.list()
    },

    async askToQuit(app) {
      const pids = withWindow(app)
      if (!pids) return { ok: false, message: `Close ${app.name} from its own window.` }
      await run(`Get-Process -Id ${pids} | ForEach-Object { [void]$_.CloseMainWindow() }`, SLOW_MS)
      return null
    },

    async show(app) {
      const pids = withWindow(app)
      const raise = '[void][Native.Windows]::SetForegroundWindow($_.MainWindowHandle)'
      if (pids) await run(`${FOREGROUND}; Get-Process -Id ${pids} | ForEach-Object { ${raise} }`)
      return true
    },
  }
}
