// The page's words follow what waits: a picture, or writing.

import type { MemoryState } from './memory-state.ts'

const ART = {
  verb: 'Drawing with ',
  starting: 'There is room now: your picture is starting.',
  busy: 'A picture is being drawn.',
  idle: 'There is enough free memory. Go back and draw: Generate starts right away.',
  quit: 'Quit an app you are not using to make room. The meter updates by itself.',
  toastWait: 'Enough free memory: your picture is starting.',
  toastIdle: 'Enough free memory now. You can go back and draw.',
  waitLine: 'Your picture is waiting and starts by itself as soon as there is room.',
  stopped: 'Stopped waiting. That picture was not drawn.',
}

const TEXT: typeof ART = {
  verb: 'Writing with ',
  starting: 'There is room now: Local AI carries on writing.',
  busy: 'Local AI is writing.',
  idle: 'There is enough free memory for Local AI to write.',
  quit: 'Quit an app you are not using to make room. Writing carries on by itself when there is enough.',
  toastWait: 'Enough free memory: Local AI carries on writing.',
  toastIdle: 'Enough free memory now.',
  waitLine: 'Your writing is waiting and carries on by itself as soon as there is room.',
  stopped: 'Stopped waiting. That request was stopped.',
}

export const wordingFor = ({ kind }: MemoryState) => (kind === 'text' ? TEXT : ART)

export const OWN = {
  voice: {
    sign: '♪',
    note: 'Quillane Forge’s own narrator voices. They load again by themselves the next time you record or listen.',
    busy: 'The narrator is busy just now. Try again when the recording is done.',
    unloaded: 'The narrator’s voices were unloaded. They load again by themselves when you next record or listen.',
  },
  text: {
    sign: 'Aa',
    note: 'Quillane Forge’s own writing model. It loads again by itself the next time you use AI writing.',
    busy: 'The writing model is busy just now. Try again when it has finished.',
    unloaded: 'The writing model was unloaded. It loads again by itself when you next use AI writing.',
  },
}

export const fmt = (gb: number) => gb.toFixed(1)
