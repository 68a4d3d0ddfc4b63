// Who may use the manga channels. Nothing is answered but the manga view's main frame on the site's exact origin; what
// changes keys, runs Local AI, takes files or shares needs one of the studio's own pages too, never one that shows
// other people's work.

import { messageOf } from '../../common/errors.ts'
import type { Page, Sender } from '../../desktop/types.ts'
import type { Context } from '../../main/context.ts'
import { isSiteOrigin, parse } from '../../main/core/link-policy.ts'
import type { Asked, HostEvents, Told } from './channels.ts'
import { mangaPage } from './studio-page.ts'

const PAGES = [
  /^\/tools\/ai-(manga-generator|comic-studio)\/?$/,
  /^\/create(\/|$)/,
  /^\/manga-(dashboard|account)(\.php)?\/?$/,
  /^\/dashboard\/?$/,
  /^\/dashboard\/account(\/|$)/,
]

const STRICT: ReadonlySet<keyof Asked | keyof Told> = new Set([
  'xm:open-file-ready',
  'xm:share',
  'xm:share-link',
  'xm:lai-generate',
  'xm:lai-stop',
  'xm:lai-chat',
  'xm:lai-chat-stop',
  'xm:lai-get-vision',
  'xm:lai-set',
  'xm:ownkey-set',
  'xm:ownkey-remove',
  'xm:ownkey-choose',
  'xm:ownkey-test',
  'xm:ownkey-owner',
  'xm:ownkey-claim',
  'xm:ownkey-drop',
] as const)

const fromManga = (ctx: Context, { page, isMainFrame, address }: Sender) =>
  page === mangaPage(ctx) && isMainFrame && isSiteOrigin(address)

const ownPage = (ctx: Context, sender: Sender) =>
  fromManga(ctx, sender) && PAGES.some(path => path.test(parse(sender.address)?.pathname ?? ''))

type Answer<Channel extends keyof Asked> = ReturnType<Asked[Channel]>

export function sendTo<Channel extends keyof HostEvents>(
  page: Page | null,
  channel: Channel,
  ...news: HostEvents[Channel]
) {
  if (page && !page.isDestroyed()) page.send(channel, ...news)
}

export function mangaChannels(ctx: Context) {
  const { channels } = ctx.desktop
  const mayUse = (channel: keyof Asked | keyof Told, sender: Sender) =>
    STRICT.has(channel) ? ownPage(ctx, sender) : fromManga(ctx, sender)

  return {
    /** A refused sender is answered null. */
    handle<Channel extends keyof Asked>(
      channel: Channel,
      work: (given: unknown[], sender: Sender) => Answer<Channel> | Promise<Answer<Channel>>,
    ) {
      channels.handle(channel, (sender, ...given) => (mayUse(channel, sender) ? work(given, sender) : null))
    },

    on(channel: keyof Told, work: (given: unknown[]) => unknown) {
      channels.on(channel, async (sender, ...given) => {
        try {
          if (mayUse(channel, sender)) await work(given)
        } catch (error) {
          ctx.logger.log('warn', 'manga', `${channel}: ${messageOf(error)}`)
        }
      })
    },

    /** To the page of the manga view; nothing while there is none. */
    tell: <Channel extends keyof HostEvents>(channel: Channel, ...news: HostEvents[Channel]) =>
      sendTo(mangaPage(ctx), channel, ...news),
  }
}

export type MangaChannels = ReturnType<typeof mangaChannels>
