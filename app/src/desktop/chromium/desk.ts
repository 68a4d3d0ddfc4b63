import type { Picture } from '../basic-types.ts'
import type { Page, Partition, PartitionEvents, RequestDetails, SchemeHandler, SchemeRules } from '../page-types.ts'
import type { Channels, Sender, Theme } from '../types.ts'
import type { Carrier } from './carrier.ts'
import type { EventOf, Session } from './connection.ts'
import type { Engine, TargetInfo } from './engine.ts'
import type { Events } from './events.ts'
import type { LiveSurface } from './live-surface.ts'
import type { MediaServer } from './media-server.ts'
import type { Windows } from './window-host.ts'

/** What the parts of this host share. */
export interface Desk {
  /** For failures that nobody waits for. */
  log(error: unknown): void
  /** Settles when pages can be made. */
  readonly ready: Promise<void>
  userAgent(): string
  /** The folder that holds the profiles; known once the app is locked. */
  folder(): string
  readonly platform: 'darwin' | 'win32' | 'linux'
  readonly schemes: ReadonlyMap<string, SchemeRules>
  readonly channels: ChannelTable
  readonly pages: Map<number, LivePage>
  partition(name: string): LivePartition
  readonly windows: Windows
  readonly theme: Theme
  readonly media: MediaServer
  readonly carrier: Carrier
  picture(bytes: Uint8Array): Promise<Picture | null>
  pageCreated(page: Page): void
  partitionCreated(partition: Partition): void
}

export interface ChannelTable extends Channels {
  /** Rejects with the handler's failure, and when nobody handles the channel. */
  request(sender: Sender, channel: string, args: unknown[]): Promise<unknown>
  message(sender: Sender, channel: string, args: unknown[]): void
  /** Settles when every request that came so far was answered. */
  settled(): Promise<void>
}

export interface LivePage {
  readonly page: Page
  readonly surface: LiveSurface
  session(): Promise<Session>
  targetId(): string
  hasFrame(id: string): boolean
  popup(session: Session, info: TargetInfo): void
  crashed(status: string): void
  setDark(dark: boolean): void
  /** Settles once the page is gone and what it said at its end was heard. */
  close(): Promise<void>
}

type Hook<Details, Result> = {
  matches: (address: string) => boolean
  run: (details: Details) => Promise<Result> | Result
}
export type RequestHook = Hook<RequestDetails, boolean>
export type HeadersHook = Hook<RequestDetails & { headers: Record<string, string> }, Record<string, string> | null>

export interface LivePartition extends Partition {
  readonly events: Events<PartitionEvents>
  engine(): Promise<Engine>
  schemeHandler(scheme: string): SchemeHandler | undefined
  hooksFor(address: string): { request?: RequestHook['run']; headers?: HeadersHook['run'] }
  patterns(): { urlPattern?: string; resourceType?: 'Document'; requestStage?: 'Request' | 'Response' }[]
  /** Told when `patterns` changed. */
  onPatterns(listener: () => void): () => void
  /** True: the answer was passed on with policies that let the suite's own sound in and forbid what the page may not do. */
  fitPolicy(session: Session, event: EventOf<'Fetch.requestPaused'>, page: Page | null): Promise<boolean>
  /** What the pages of this partition at an address may do, told to the engine. */
  permit(page: Page, address: string): Promise<void>
  ownUserAgent(): string
  /** Tells of cookies that pages changed by themselves. */
  tellCookies(): Promise<void>
}
