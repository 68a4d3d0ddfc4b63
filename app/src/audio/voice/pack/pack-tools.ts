import { type ChildProcess, spawn } from 'node:child_process'

export type PackFetch = (url: string) => Promise<Response>

export interface Launch {
  env?: NodeJS.ProcessEnv
  /** Hears what the program writes, on either output. */
  onText?: (text: string) => void
  /** Its window is for the person. */
  shown?: boolean
}

/** Runs a program without a shell; `ended` gives its exit code, -1 when it was killed, and fails when it can't start. */
export function launch(program: string, args: readonly string[], { env, onText, shown = false }: Launch = {}) {
  const proc: ChildProcess = spawn(program, args, {
    env: env ?? process.env,
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: !shown,
  })
  for (const output of [proc.stdout, proc.stderr])
    output?.setEncoding('utf8').on('data', (text: string) => onText?.(text))
  const ended = new Promise<number>((resolve, reject) => {
    proc.on('error', reject)
    // `close` comes after the last of the output; what the program started may hold that open for longer.
    proc.on('close', code => resolve(code ?? -1))
    proc.on('exit', code => setTimeout(() => resolve(code ?? -1), 1_000).unref())
  })
  return { proc, ended }
}

/** Runs a program to its end, for its exit code and all it wrote. */
export async function finish(program: string, args: readonly string[], options: Omit<Launch, 'onText'> = {}) {
  let output = ''
  const code = await launch(program, args, { ...options, onText: text => (output += text) }).ended
  return { code, output }
}
