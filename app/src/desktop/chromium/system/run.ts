import { execFile } from 'node:child_process'

/** Runs a program of the system to its end; rejects with what it complained about. */
export function run(program: string, args: string[], options: { input?: string; timeout?: number } = {}) {
  return new Promise<string>((resolve, reject) => {
    const child = execFile(program, args, { timeout: options.timeout ?? 20_000 }, (error, output, complaint) => {
      if (error) reject(new Error(complaint.trim() || error.message, { cause: error }))
      else resolve(output)
    })
    child.stdin?.on('error', () => {})
    child.stdin?.end(options.input ?? '')
  })
}
