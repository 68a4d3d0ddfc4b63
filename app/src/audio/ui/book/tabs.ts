// A book's tabs. Each is drawn by the file that registers it, when that file loads:
//
//   registerTab('cast', (body, book) => …)
//
// `body` is new and empty for every drawing, so `body.isConnected` tells a late answer that the person moved on. It is
// what scrolls, and has the page's margins; put a `div.column` into it. The Studio tool and Listen get it bare, as a
// box of the full width and height that does not scroll. A failure of the drawing stands in the tab's place.
// `A.project` (project.ts) has the rest: the open book, `set`, `goTab`, `nextStep`.

import type { Book, ProjectTab } from '../frame/page-state.ts'

export const TABS: Record<ProjectTab, { icon: string; label: string; bare?: true }> = {
  chapters: { icon: 'list', label: 'Chapters' },
  voices: { icon: 'mic-vocal', label: 'Voices' },
  record: { icon: 'circle-dot', label: 'Record' },
  cast: { icon: 'users', label: 'Cast' },
  studio: { icon: 'audio-lines', label: 'Studio', bare: true },
  listen: { icon: 'headphones', label: 'Listen', bare: true },
  words: { icon: 'spell-check', label: 'Say it right' },
  export: { icon: 'download', label: 'Export' },
  director: { icon: 'message-circle', label: 'Director' },
}

export const STEPS = ['chapters', 'voices', 'record', 'export'] as const
export type Step = (typeof STEPS)[number]
export const isStep = (tab: ProjectTab) => STEPS.some(step => step === tab)

export const TOOLS = ['studio', 'words', 'listen', 'director'] as const

export type DrawTab = (body: HTMLElement, book: Book) => unknown

const drawers = new Map<ProjectTab, DrawTab>()

export const registerTab = (tab: ProjectTab, draw: DrawTab) => void drawers.set(tab, draw)

export const drawerOf = (tab: ProjectTab) => drawers.get(tab)
