// Already called while its module is not built yet. The module declares these itself when it lands, and this file goes.

export {}

declare module '../../main/context.ts' {
  interface Context {
    audio?: {
      start(what: unknown): unknown
      busy(): unknown
      reset(): unknown
      recent(most: number): unknown
      textBook(id: string, from: number, to: number): Promise<{ title?: string; chapters?: { text?: string }[] }>
    }
    audioSample?(path: string): string | null
  }
}
