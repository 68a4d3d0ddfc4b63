// What the three systems' lists of apps have in common.

import type { QuitResult } from '../../../local-ai/memory-page/memory-state.ts'
import type { RunTool } from '../../../local-ai/run-tool.ts'
import { MIB } from '../../../local-ai/units.ts'

/** An app with all its processes. */
export interface AppGroup {
  /** Stays the same while process ids change. */
  id: string
  name: string
  /** Its bundle or program file. */
  path: string
  bytes: number
  pids: number[]
  /** Windows: those with a main window. */
  winPids: number[]
  canQuit: boolean
}

export interface AppList {
  apps: AppGroup[]
  /** The system's and background processes together; the suite's own count nowhere. */
  otherBytes: number
}

/** One system's way with apps. Nothing here fails: what can't be read is left out. */
export interface AppSystem {
  /** Without the suite's own processes, which are named, and what they started. */
  list(own: ReadonlySet<number>): Promise<AppList>
  /** The app's own way of quitting, so that it can ask about unsaved work. Answers null once it has been asked. */
  askToQuit(app: AppGroup): Promise<QuitResult | null>
  /** Whether it was asked to come to the front. */
  show(app: AppGroup): Promise<boolean>
}

export const runWith =
  (run: RunTool) =>
  (program: string, args: readonly string[], timeoutMs = 8_000) =>
    run(program, args, { timeoutMs, maxBytes: 8 * MIB })

/** Gathers processes into apps. The first process of an app gives its name and path. */
export function appGroups() {
  const groups = new Map<string, AppGroup>()
  let otherBytes = 0
  return {
    add(app: Pick<AppGroup, 'id' | 'name' | 'path' | 'canQuit'>, pid: number, bytes: number) {
      const group = groups.get(app.id) ?? { ...app, bytes: 0, pids: [], winPids: [] }
      groups.set(app.id, group)
      group.bytes += bytes
      group.pids.push(pid)
      return group
    },
    addOther(bytes: number) {
      otherBytes += bytes
    },
    list: (): AppList => ({ apps: [...groups.values()], otherBytes }),
  }
}

/** The parent first, at most so many. */
export function ancestorsOf<Process extends { ppid: number }>(
  child: Process,
  all: ReadonlyMap<number, Process>,
  most: number,
) {
  const line: Process[] = []
  for (let at = all.get(child.ppid); at && line.length < most; at = all.get(at.ppid)) line.push(at)
  return line
}
