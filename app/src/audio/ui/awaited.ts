// What the frame, the Library and Settings use of screens that are not built yet. A screen that lands declares its
// member of `A` in its own file, takes it out of here, and drops the `?.` at its callers.

import type { Child } from '../../shell/kit/elements.ts'
import type { AccountState } from '../host/account.ts'
import type { AudioEvents } from '../host/table.ts'
import type { RecordNews, ServiceCard, VoiceRow } from '../studio/types.ts'
import type { Book, ProjectTab } from './frame/state.ts'

declare module './kit/lib.ts' {
  interface Members {
    voices?: {
      render(page: HTMLElement): unknown
      engineCards(box: HTMLElement, options?: { onChoose?: (engineId: string) => void }): unknown
      pickerHtml(id: string, voices: readonly VoiceRow[], value?: string | null, options?: { none?: string }): Child
      wirePickers(root: HTMLElement, engineId: string, onChange: (id: string, voiceId: string) => void): void
      connectService(service: ServiceCard): Promise<string | false>
    }

    welcome?: {
      open(): unknown
      signIn(): Promise<AccountState | null>
    }

    project?: {
      render(page: HTMLElement, id: string, tab?: ProjectTab): unknown
      redraw(): unknown
      summary(): Book | null
      goTab(tab: ProjectTab): unknown
      useEngine(engineId: string, name: string): unknown
      onRecord(news: RecordNews): void
      onQueue(): void
      onLine(line: AudioEvents['line']): void
      afterCreate(book: Book): void
    }

    queue?: {
      render(page: HTMLElement, pid?: string): unknown
      shown(): boolean
      redraw(): unknown
      onProgress(news: Extract<RecordNews, { type: 'progress' }>): void
    }

    review?: { open(pid: string, cid: string): unknown }

    studio?: {
      find(): unknown
      cmd(command: 'rerecord'): unknown
    }

    listen?: { play(pid: string, cid: string): unknown }
  }
}
