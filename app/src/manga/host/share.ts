// Behind "Post this page": the studio makes the picture with its own export, and the suite passes it on.

import { basename } from 'node:path'
import { cutText } from '../../common/given.ts'
import { type Refusal, refusal } from '../../common/result.ts'
import { recordOf } from '../../common/values.ts'
import type { Page } from '../../desktop/types.ts'
import type { Context } from '../../main/context.ts'
import { PRODUCT } from '../../main/core/config.ts'
import type { LinkResult } from './channels.ts'
import type { MangaExports } from './exports.ts'
import { oneOf } from './given.ts'
import type { MangaChannels } from './ipc-guard.ts'
import { DISMISS_BANNER, EXPORT_ERROR, exportForShare, shareLink } from './page-scripts.ts'
import { intentUrl, SIZES, type Target, target } from './share-targets.ts'

const LOOK_EVERY_MS = 1_000
const PATIENCE_MS = 30_000
const LONGEST_SENTENCE = 400
const LONGEST_LINK = 600
const CLOSED = 'The studio is closed.'

type Picture = { ok: true; file: string } | Refusal
type Caption = { text: string; url: string }

const done = (message: string) => ({ ok: true, message })
const failed = (message: string) => ({ ok: false, message })

function linkResultOf(answer: unknown): LinkResult {
  const said = recordOf(answer)
  if (typeof said.ok !== 'boolean') return { ok: false, reason: 'failed' }
  const result: LinkResult = { ok: said.ok }
  for (const name of ['saved', 'shared', 'fresh'] as const) if (name in said) result[name] = said[name] === true
  for (const name of ['url', 'error', 'reason'] as const)
    if (name in said) result[name] = cutText(said[name], LONGEST_LINK)
  return result
}

export function mangaShare(ctx: Context, channels: MangaChannels, exports: MangaExports) {
  const { clipboard, files, menu } = ctx.desktop
  const isMac = ctx.app.platform === 'darwin'

  const makePicture = (page: Page, preset: string) =>
    new Promise<Picture>(resolve => {
      const since = Date.now()
      const stopWaiting = exports.waitForPicture(file =>
        end(file ? { ok: true, file } : refusal('The image could not be saved.')),
      )
      const timer = setInterval(look, LOOK_EVERY_MS)
      /** A page that hangs answers neither way. */
      let unanswered = 0

      function end(picture: Picture) {
        clearInterval(timer)
        stopWaiting()
        resolve(picture)
      }

      function endWith(said: unknown) {
        const sentence = cutText(said, LONGEST_SENTENCE)
        if (sentence) end(refusal(sentence))
      }

      async function look() {
        if (page.isDestroyed()) return endWith(CLOSED)
        const isLate = Date.now() - since >= PATIENCE_MS
        const unread = isLate ? 'The studio could not export this page.' : ''
        if (unanswered) return endWith(unread)
        unanswered++
        try {
          const error = await page.runScript(EXPORT_ERROR)
          endWith(error || (isLate ? 'The studio could not export this page. Try again in a moment.' : ''))
        } catch {
          endWith(unread)
        }
        unanswered--
      }

      page
        .runScript(exportForShare(preset), { asPerson: true })
        .then(endWith, () => endWith('The studio is not ready to export yet.'))
    })

  function toShareMenu(file: string, { text, url }: Caption) {
    const what = { files: [file], ...(text && { texts: [text] }), ...(url && { urls: [url] }) }
    if (!ctx.win || !menu.share(what, ctx.win)) files.showInFolder(file)
    return done('Pick where to share it.')
  }

  function toNetwork({ id, label }: Target, file: string, caption: Caption) {
    if (id === 'instagram') files.showInFolder(file)
    const opened = ctx.openExternal(intentUrl(id, { ...caption, title: `Made with ${PRODUCT}` }))
    const paste = isMac ? '⌘V' : 'Ctrl+V'
    if (id === 'instagram')
      return opened
        ? done('Instagram opened, and the image is shown in its folder: upload it from there.')
        : failed('The image is copied and shown in its folder, but Instagram could not be opened.')
    if (id === 'email')
      return opened
        ? done(`Your email app opened. The image is copied: paste it into the message (${paste}).`)
        : failed('The image is copied, but no email app opened. Paste it into a message in your email.')
    return opened
      ? done(`${label} opened in your browser. The image is copied: paste it into your post (${paste}).`)
      : failed(`The image is copied, but ${label} could not be opened in your browser.`)
  }

  async function passOn(to: Target, file: string, caption: Caption) {
    if (to.id === 'save') {
      files.showInFolder(file)
      return done(`Saved ${basename(file)} to ${exports.placeOf(file)}.`)
    }
    try {
      await clipboard.writePicture(file)
    } catch {
      files.showInFolder(file)
      return failed('The image could not be copied, so its folder is open instead.')
    }
    return to.id === 'copy' ? done('Image copied. Paste it anywhere.') : toNetwork(to, file, caption)
  }

  channels.handle('xm:share', async ([given], { page }) => {
    const asked = recordOf(given)
    const to = target(asked.target)
    if (!to && !(isMac && asked.target === 'more')) return failed('Unknown share target.')
    const size = oneOf(['square', 'story', 'wide'], asked.size || to?.size) ?? 'square'
    const picture = await makePicture(page, SIZES[size].preset)
    if (!picture.ok) return failed(picture.error)
    // The banner would offer the file that the share has used.
    page.runScript(DISMISS_BANNER).catch(() => {})
    const caption = { text: cutText(asked.text, 500), url: cutText(asked.url, 500) }
    return to ? passOn(to, picture.file, caption) : toShareMenu(picture.file, caption)
  })

  channels.handle('xm:share-link', async ([given], { page }) => {
    const action = oneOf(['status', 'stop'], given) ?? 'make'
    return linkResultOf(await page.runScript(shareLink(action)).catch(() => null))
  })

  channels.on('xm:share-copy-link', ([given]) => {
    const address = cutText(given, LONGEST_LINK)
    if (address.startsWith('https://')) clipboard.writeText(address)
  })
}
