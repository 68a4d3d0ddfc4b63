// Already called while its module is not built yet. The module declares these itself when it lands, and this file goes.

import type { Refusal } from '../../common/result.ts'
import type { Saved } from '../sales/files.ts'

declare module '../context.ts' {
  interface Context {
    records?: { all(): readonly unknown[] }
    manuscript?: { saveAs(name: string, extension: string, bytes: Uint8Array): Promise<Saved | Refusal> }
  }
}
