import { messageOf } from '../../../common/errors.ts'
import type { Page } from '../../page-types.ts'
import type { Sender } from '../../types.ts'
import type { FromWorld, ToWorld } from '../bridge/messages.ts'
import type { Desk } from '../desk.ts'
import type { Link } from './link.ts'

const LONGEST_NOTICE = 300

const originOf = (address: string) => (/^https?:/.test(address) ? new URL(address).origin : address.split(/[?#]/)[0])

/** What a page's bridge and the suite have to say to each other. */
export function createTalk(desk: Desk, page: Page) {
  /** The main frame's present document. */
  let link: Link | null = null
  const origins = new WeakMap<Link, string>()

  function senderOf(from: Link, address: string): Sender {
    // The engine's own word on where the page is counts, not only the document's.
    return { page, isMainFrame: true, address: origins.get(from) === originOf(address) ? address : '' }
  }

  async function answer(from: Link, id: number, work: () => Promise<unknown>) {
    try {
      await from.send({ kind: 'answer', id, value: await work() })
    } catch (error) {
      await from.send({ kind: 'refusal', id, message: messageOf(error) })
    }
  }

  function notify({ id, title, body }: Extract<FromWorld, { kind: 'notice' }>, from: Link) {
    desk.windows.notices.show({
      title: title.slice(0, LONGEST_NOTICE),
      body: body.slice(0, LONGEST_NOTICE),
      onClick: () => void from.send({ kind: 'notice-pressed', id }),
    })
  }

  return {
    /** False: the message is for somebody else. */
    hear(message: FromWorld, from: Link) {
      switch (message.kind) {
        case 'hello': {
          if (!message.main) return true
          link = from
          const origin = originOf(message.address)
          if (origin === originOf(page.address())) origins.set(from, origin)
          return true
        }
        case 'request': {
          const sender = senderOf(from, message.address)
          void answer(from, message.id, () => desk.channels.request(sender, message.channel, message.args))
          return true
        }
        case 'send':
          desk.channels.message(senderOf(from, message.address), message.channel, message.args)
          return true
        case 'notice':
          notify(message, from)
          return true
        case 'error':
          desk.log(new Error(`The bridge of ${page.address()} failed: ${message.message}`))
          return true
        default:
          return false
      }
    },

    /** Settles once it arrived; what nobody is there to hear is no failure. */
    async send(message: ToWorld) {
      try {
        await link?.send(message)
      } catch (error) {
        desk.log(error)
      }
    },

    forget() {
      link = null
    },
  }
}
