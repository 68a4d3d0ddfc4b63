import type { AudioHandlers } from '../table.ts'
import type { Booted, Host } from '../types.ts'
import { accountRequests } from './account.ts'
import { appRequests } from './app.ts'
import { castRequests } from './cast.ts'
import { exportRequests } from './export.ts'
import { importRequests } from './import.ts'
import { projectRequests } from './projects.ts'
import { recordingRequests } from './recording.ts'
import { textAiRequests } from './text-ai.ts'
import { voiceRequests } from './voices.ts'

/** Every request that the audiobook page can send. One that is declared and not answered doesn't compile. */
export const requestTable = (host: Host, booted: Booted): AudioHandlers => ({
  ...appRequests(host, booted),
  ...accountRequests(host, booted),
  ...voiceRequests(host, booted),
  ...textAiRequests(host, booted),
  ...importRequests(host, booted),
  ...projectRequests(host, booted),
  ...castRequests(host, booted),
  ...recordingRequests(booted),
  ...exportRequests(host, booted),
})
