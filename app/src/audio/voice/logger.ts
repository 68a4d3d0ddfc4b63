/** The suite's log, as the services of the audio studio are handed it. */
export interface Logger {
  log(level: 'info' | 'warn' | 'error', source: string, message: string): void
}

export const SILENT: Logger = { log() {} }
