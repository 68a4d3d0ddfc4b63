import type { Server } from 'node:http'

/** What the stand-in needs of the process that it runs in. */
export interface EngineHost {
  program: string
  args: readonly string[]
  env: Record<string, string | undefined>
  cwd: string
  print(line: string): void
  /** Ends the process with an exit code or a signal. */
  end(how: number | string, holding?: unknown): void
  ignoreStop(): void
  /** Told the body of every chat request. */
  note?(body: unknown): void
  /** What the writer says to it. */
  answer(body: unknown): string | Promise<string>
}

export function run(host: EngineHost): Server | undefined
