import type { Workspace } from '../common/records/route.ts'

export const WS = {
  write: { name: 'Write', long: 'Writing', icon: 'pen-line', thing: 'book', newLabel: 'New book' },
  manga: {
    name: 'Manga',
    long: 'Manga & comics',
    icon: 'book-image',
    thing: 'comic',
    newLabel: 'New manga or comic',
  },
  audio: { name: 'Audio', long: 'Audiobooks', icon: 'headphones', thing: 'audiobook', newLabel: 'New audiobook' },
} as const

export const WORKSPACES = ['write', 'manga', 'audio'] as const satisfies readonly Workspace[]

export const isWorkspace = (value: unknown): value is Workspace => WORKSPACES.some(ws => ws === value)
