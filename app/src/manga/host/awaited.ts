// Already called while its module is not built yet. The module declares these itself when it lands, and this file goes.

import type { Page } from '../../desktop/types.ts'
import type { WorkspaceAi } from '../../main/ai/types.ts'

declare module '../../main/context.ts' {
  interface Context {
    manga?: {
      openFile(path: string): unknown
      start(page: Page, what: { idea: string; format: string; title: string }): unknown
      reset(): unknown
      ai: WorkspaceAi
    }
  }
}
