import type { Picture } from '../basic-types.ts'
import type { Page, Partition, SchemeRules } from '../page-types.ts'
import type { Channels, Sender, Theme } from '../types.ts'
import type { Carrier } from './carrier.ts'
import type { MediaServer } from './media-server.ts'
import type { LivePage } from './page.ts'
import type { LivePartition } from './partition.ts'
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
