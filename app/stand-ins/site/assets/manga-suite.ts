// What the manga pages use of the desktop app. In a browser there is none.

import type {
  ChatRequest,
  ChatResult,
  LocalAiState,
  PanelProgress,
  PanelRequest,
  PanelResult,
} from '../../../src/manga/host/channels.ts'

interface Suite {
  helpAction(name: string): void
  notify(title: string, body: string): void
  keepAwake(on: boolean): void
  progress(share: number): void
  errorReport(): Promise<{ summary: string; text: string } | null>
  errorReportSent(): void
  onOpenFile(opened: (file: { name: string; bytes: Uint8Array }) => void): void
  localAi: {
    state(): Promise<LocalAiState | null>
    generate(request: Partial<PanelRequest>): Promise<PanelResult>
    chat(request: Partial<ChatRequest>): Promise<ChatResult>
    stop(): Promise<boolean>
    onChange(changed: () => void): void
    onProgress(heard: (progress: PanelProgress) => void): void
  }
}

export const suite: Suite | undefined = Reflect.get(window, 'xtDesktop')
