import type { Notices } from '../../types.ts'
import type { NoticeScene } from './protocol.ts'

export interface NoticeDesk extends Notices {
  /** The page says that a notice was clicked, put away, or seen long enough. */
  close(id: number, clicked: boolean): void
  scene(): NoticeScene[]
}

const MOST = 4

export function createNotices(changed: () => void, toFront: () => void): NoticeDesk {
  const shown = new Map<number, { scene: NoticeScene; onClick?: () => void }>()
  let lastId = 0
  return {
    supported: () => true,
    show({ title, body, onClick }) {
      const id = ++lastId
      shown.set(id, { scene: { id, title, body: body ?? '', canOpen: !!onClick }, onClick })
      for (const old of [...shown.keys()].slice(0, -MOST)) shown.delete(old)
      changed()
    },
    close(id, clicked) {
      const notice = shown.get(id)
      shown.delete(id)
      changed()
      if (!clicked || !notice) return
      toFront()
      notice.onClick?.()
    },
    scene: () => [...shown.values()].map(notice => notice.scene),
  }
}
