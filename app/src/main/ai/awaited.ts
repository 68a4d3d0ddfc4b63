// Already called while its module is not built yet. The module declares these itself when it lands, and this file goes.

export {}

declare module '../context.ts' {
  interface Context {
    /** False while a quit would cut something off. */
    mayQuit?(): boolean
    /** Asks the person; true when they choose to quit. */
    askQuit?(): Promise<boolean>
    relay?: { current: unknown; poke(): void; stopCurrent(): void } | null
    localAi?: { activeSummary(): unknown } | null
    openMemory?(options: { steal: boolean }): unknown
  }
  interface Api {
    'ai.overview': () => unknown
  }
  interface Events {
    ai: unknown
  }
}
