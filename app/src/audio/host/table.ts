// The one table of what the audiobook page may ask (`xa:call`) and what it hears (`xa:event`). Each group of requests
// adds its rows from the file that answers them, so the page's calls are checked against the handlers:
//
//   declare module '../table.ts' {
//     interface AudioApi { 'project.get': (pid: string) => WithMedia<BookSummary> }
//     interface AudioEvents { activity: ActivityJob[] }
//   }
//
// The shell's table (main/context.ts) is another one: the two never mix.

// biome-ignore lint/suspicious/noEmptyInterface: every group adds its own
export interface AudioApi {}

/** These come from the suite's frame, not from the host. */
export interface AudioEvents {
  /** A place to show; the page says the number `asked` with the places that it tells of from then on. */
  go: { route: string; arg?: string; tab?: string; asked?: number }
  /** Close the window that lies over the place; without one the frame is told to go back. */
  back: undefined
  /** Tell the place shown, also when the suite should know it. */
  where: undefined
  /** For the Studio tool, while it has a chapter open. */
  cmd: 'play' | 'prev' | 'next' | 'rerecord' | 'nextProblem'
  theme: { appearance: string; dark: boolean }
}

export type AudioAnswer<Method extends keyof AudioApi> = Awaited<ReturnType<AudioApi[Method]>>

/** `window.xa`, the page's only way to the main process. */
export interface AudioBridge {
  /** Rejects with a sentence for the person; chapters that aren't ready follow it as ` {"notReady":[…]}`. */
  call<Method extends keyof AudioApi>(
    method: Method,
    ...args: Parameters<AudioApi[Method]>
  ): Promise<AudioAnswer<Method>>
  /** Answers the function that ends the listening. */
  on<Channel extends keyof AudioEvents>(channel: Channel, listener: (payload: AudioEvents[Channel]) => void): () => void
  platform: string
  embedded: boolean
}

type Unchecked<Args> = { [Place in keyof Args]?: unknown }

/** What answers the requests. What a page sends is not checked before: a handler does it itself. */
export type AudioHandlers = {
  [Method in keyof AudioApi]: (
    ...args: Unchecked<Parameters<AudioApi[Method]>>
  ) => AudioAnswer<Method> | Promise<AudioAnswer<Method>>
}

type AddressOf<T, File extends string, Name extends string> = string extends keyof T
  ? unknown
  : File extends keyof T
    ? T[File] extends string
      ? Record<Name, string>
      : Partial<Record<Name, string>>
    : unknown

/**
 * An answer with an `xa-media:` address beside each file in it: `url` for `file`, `coverUrl` for `coverFile`. The page
 * gives it to an element through the kit's `mediaAddress`.
 */
export type WithMedia<T> = T extends readonly unknown[]
  ? { [Place in keyof T]: WithMedia<T[Place]> }
  : T extends object
    ? { [Key in keyof T]: WithMedia<T[Key]> } & AddressOf<T, 'file', 'url'> & AddressOf<T, 'coverFile', 'coverUrl'>
    : T
