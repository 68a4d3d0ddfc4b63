// Already called while its module is not built yet. The module declares these itself when it lands, and this file goes.

export {}

declare module '../context.ts' {
  interface Api {
    'covers.list': () => unknown
    'covers.shape': (requests: unknown) => unknown
    'covers.remove': (id: string) => unknown
    'covers.duplicate': (id: string) => unknown
  }
  interface Events {
    covers: unknown
  }
}
