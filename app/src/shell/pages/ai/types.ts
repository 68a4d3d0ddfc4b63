// What the pieces of one panel share.

import type { Workspace } from '../../../common/records/route.ts'
import type { ModelAction, Way } from '../../../main/ai/types.ts'

export interface PanelOptions {
  ws: Workspace
  /** In the first run: the panel ends in Continue. */
  first?: boolean
  onDone?: () => void
  /** 'cover': the AI is chosen for book covers. */
  unit?: 'cover' | ''
  /** The way to open first, whichever is in use or suggested. */
  startOn?: Way
}

/** The actions answer whether they were done; one that comes while another waits is not. */
export interface Panel extends PanelOptions {
  /** The way whose body shows. */
  open: Way | ''
  /** All models that fit are listed. */
  more: boolean
  /** So are those too large for this computer. */
  big: boolean
  draw(): void
  openWay(way: Way): void
  model(action: ModelAction, id: string): Promise<boolean>
  choose(way: Way): Promise<boolean>
  compute(value: string): Promise<boolean>
  /** Has the computer checked anew. */
  check(): Promise<boolean>
  /** Reads the choices again, and has the sidebar and Home follow. */
  refresh(): Promise<void>
}
