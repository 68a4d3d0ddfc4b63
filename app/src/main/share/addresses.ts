// Copying, opening and the QR code of the person's own pages. Any other address is left alone.

import { fileName } from '../../common/files/file-name.ts'
import type { Context } from '../context.ts'
import { requestGuard } from '../core/guard.ts'
import { cut, serviceAddress } from '../core/service-answers.ts'

const NOT_DONE = { ok: false } as const

export function answerAddresses(ctx: Context) {
  const { guarded } = requestGuard(ctx.logger, 'share')
  const ofOwn = <Made>(work: (address: string, more: unknown) => Promise<Made>) =>
    guarded(async (given: unknown, more?: unknown) => {
      const address = serviceAddress(given)
      return address ? work(address, more) : NOT_DONE
    })

  ctx.api['share.copy'] = ofOwn(async address => {
    await ctx.desktop.clipboard.writeText(address)
    return { ok: true as const }
  })

  ctx.api['share.open'] = ofOwn(async address => (ctx.openExternal(address) ? { ok: true as const } : NOT_DONE))

  ctx.api['share.qr'] = ofOwn(async address => {
    const { default: qr } = await import('qrcode')
    const color = { dark: '#111111', light: '#ffffff' }
    const png = await qr.toDataURL(address, { errorCorrectionLevel: 'M', margin: 2, width: 520, color })
    return { ok: true as const, png }
  })

  ctx.api['share.saveQr'] = ofOwn(async (address, name) => {
    const { default: qr } = await import('qrcode')
    const png = await qr.toBuffer(address, { errorCorrectionLevel: 'M', margin: 3, width: 1024 })
    const saved = await ctx.manuscript.saveAs(`${fileName(cut(name, 1000), 'Shared page')} (QR code)`, 'png', png)
    return saved.ok ? { ok: true as const, path: saved.path } : saved
  })
}
