// What a screen reader finds on a page, from all of its frames. Nothing runs there for it until somebody needs it.

import { ownFile } from '../../../common/places.ts'
import { inTime } from '../../../common/time.ts'
import type { FromWorld, WorldGlobals } from '../bridge/messages.ts'
import type { TreeAct, TreeDeed, TreeNews } from '../bridge/tree/types.ts'
import { scriptText } from '../scripts.ts'
import type { Link } from './link.ts'

const TREE = 'desktopTree' satisfies keyof WorldGlobals

/** How long an act waits for a frame that is only about to tell of itself. */
const LATE_MS = 1000

/** @param tell null: another document is there */
export function createPageTree(links: () => Link[], tell: (news: TreeNews | null) => void) {
  /** By their names. */
  const frames = new Map<string, Link>()
  /** Act once the frame has told of itself. */
  let waiting: { frame: string; go: () => void }[] = []
  let isOn = false

  const begin = (link: Link) => link.run(scriptText(ownFile('desktop/chromium/bridge/tree.bridge.js')))

  function forget() {
    frames.clear()
    tell(null)
  }

  async function linkOf(frame: string) {
    if (isOn && !frames.has(frame)) await inTime(new Promise<void>(go => waiting.push({ frame, go })), LATE_MS)
    return frames.get(frame)
  }

  return {
    /** Also to be told everything anew. */
    follow(on: boolean) {
      if (!on && !isOn) return
      isOn = on
      forget()
      for (const link of links()) void (on ? begin(link) : link.run(`${TREE}?.end()`))
    },
    hear(message: FromWorld, from: Link) {
      if (message.kind === 'hello' && isOn) {
        if (message.main) forget()
        void begin(from)
      }
      if (message.kind !== 'tree' || !isOn) return
      const { frame } = message.news
      frames.set(frame, from)
      tell(message.news)
      for (const one of waiting) if (one.frame === frame) one.go()
      waiting = waiting.filter(one => one.frame !== frame)
    },
    async act(frame: string, act: TreeAct) {
      const link = await linkOf(frame)
      const isPressed = act.do === 'press' || act.do === 'choose'
      return ((await link?.run(`${TREE}?.act(${JSON.stringify(act)})`, isPressed)) ?? null) as TreeDeed
    },
  }
}

export type PageTree = ReturnType<typeof createPageTree>
