// The page's namespace `A`: the kit that every screen uses, and what the screens and the frame offer each other. A
// screen adds its member to it and to the type from its own file:
//
//   declare module '../kit/lib.ts' { interface Members { listen: typeof listen } }
//   A.listen = listen
//
// Nothing here takes markup: screens are made of elements (shell/kit/elements.ts and controls.ts), and text stays text.

import { icon, mark } from '../../../shell/kit/elements.ts'
import type { AudioApi } from '../../host/table.ts'
import { debounce } from './debounce.ts'
import { ago, fmtDur, fmtNum, fmtTime, gb, voiceColor } from './format.ts'
import { emitPlay, onPlay, paintPlay, play, player, playing, stop } from './player.ts'
import { attempt, call, on, showFailure, whileShown } from './requests.ts'
import { toast } from './toast.ts'
import { confirm, menu, modal, prompt, windowsOpen } from './windows.ts'

type ShellPage = Parameters<AudioApi['app.shell']>[0]['page']

const kit = {
  embedded: xa.embedded,
  names: { app: 'Quillane Forge', text: 'Write', fromText: 'From my books', textSite: 'Write' },

  call,
  try: attempt,
  showFailure,
  on,
  whileShown,
  /** Shows one of the suite's own screens; false when it is not shown. */
  shell: (page: ShellPage) => call('app.shell', { page }).catch(() => false),

  toast,
  modal,
  confirm,
  prompt,
  menu,
  windowsOpen,

  player,
  play,
  stop,
  playing,
  onPlay,
  emitPlay,
  paintPlay,

  fmtTime,
  fmtDur,
  fmtNum,
  gb,
  ago,
  voiceColor,
  debounce,
  icon,
  knot: () => mark(48),
}

type Kit = typeof kit
export interface Members extends Kit {}

/** Members of the frame and the screens are there once their scripts have loaded. */
export const A = kit as Members
