// What the sidebar's foot says about the AI.

import type { Workspace } from '../../common/records/route.ts'
import { WS } from '../lib.ts'
import type { CraftAi } from '../shell-state.ts'

/**
 * Words the AI's line in the foot from the state it is given, and names running jobs. `aiLine`
 * picks one of three cases: a download under way, an AI that is ready, or one still to be set up.
 * It draws and stores nothing, so a caller asks again when the state changes.
 */
const DOES: Record<Workspace | 'covers', string> = {
  write: 'write',
  manga: 'draw',
  audio: 'narrate',
  covers: 'draw covers',
}

/**
 * The first match wins and the patterns match anywhere: "chapter_summary" is writing a chapter,
 * not tidying notes.
 */
const JOBS: readonly (readonly [RegExp, string])[] = [
  [/chapter|draft|continue|full_book/, 'writing a chapter'],
  [/outline|plan/, 'planning a book'],
  [/image/, 'drawing a picture'],
  [/consistency|learn|summar|bible|index|health|analy|embed|digest|recap/, 'tidying a book’s notes'],
]

export const jobName = (kind = '') => JOBS.find(([words]) => words.test(kind))?.[1] ?? 'working on a book'

function progress(ai: CraftAi) {
  if (ai.state === 'paused') return 'Paused'
  if (!ai.pct) return 'Starting…'
  // Drops the sizes from the front: at 37.8 per cent, "1.2 of 4.5 GB · 3 min left" becomes "37% ·
  // 3 min left".
  const rest = (ai.text ?? '').replace(/^[\d.]+ of [\d.]+ GB\s*·?\s*/, '')
  return [`${Math.floor(ai.pct)}%`, rest].filter(Boolean).join(' · ')
}

export interface AiLine {
  icon: string
  title: string
  detail: string
  tooltip: string
  /** Something waits for the person. */
  needed: boolean
  busy: boolean
}

export function aiLine(craft: Workspace | 'covers', ai: CraftAi | null | undefined): AiLine {
  // An AI that is ready stays shown as ready even while something downloads.
  if (ai && !ai.ready && ai.downloading)
    return {
      icon: 'download',
      title: `Downloading ${ai.name || 'the AI'}`,
      detail: progress(ai),
      tooltip: 'See the download',
      needed: false,
      busy: !!ai.busy,
    }
  const tooltip = craft === 'covers' ? 'How the AI draws covers' : `How the AI runs for ${WS[craft].long.toLowerCase()}`
  const does = DOES[craft]
  return ai?.ready
    ? {
        icon: 'sparkles',
        title: ai.title || 'AI is ready',
        detail: ai.detail || `Ready to ${does}`,
        tooltip,
        needed: false,
        busy: !!ai.busy,
      }
    : {
        icon: 'circle-alert',
        title: 'Set up the AI',
        detail: `Needed before the AI can ${does}`,
        tooltip,
        needed: true,
        busy: !!ai?.busy,
      }
}
