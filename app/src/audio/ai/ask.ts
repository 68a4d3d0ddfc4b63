import type { Patience } from '../../common/patience.ts'
import type { Message } from './requests.ts'

/** What a reading job's caller may lay over its own options. */
export interface JobOptions extends Patience {
  /** Takes this way in place of the chosen one. */
  route?: string
  temperature?: number | null
  maxTokens?: number
}

/** The AI as the reading jobs use it. */
export interface Ask {
  json(messages: readonly Message[], options: JobOptions): Promise<unknown>
  warn(message: string): void
}

export const question = (system: string, ...user: (string | null)[]): Message[] => [
  { role: 'system', content: system },
  { role: 'user', content: user.filter(line => line !== null).join('\n') },
]
