// The site's support form, with a report that the suite prepares for it, and the page's own lines in the log.

import { cutText } from '../../common/given.ts'
import { recordOf } from '../../common/values.ts'
import type { Context } from '../../main/context.ts'
import { PAGES, PRODUCT } from '../../main/core/config.ts'
import type { SupportRequest } from './channels.ts'
import { oneOf } from './given.ts'
import type { MangaChannels } from './ipc-guard.ts'
import { pathnameOf, showStudio } from './studio-page.ts'

const REPORT_KEEPS_MS = 15 * 60_000
const LOG_LINES = 120

/** The suite's sentences quote titles and names, and a company's answer may repeat the line that it refused. */
const withoutQuotes = (lines: string) => lines.replace(/“[^”\n]*(?:”|$)/gm, '“…”').replace(/\((\d{3}): .*/g, '($1)')

function reportOf({ app, logger, VERSION, BUILD }: Context, { summary, message, context }: Partial<SupportRequest>) {
  const { scrub } = logger
  const { platform, arch, engine } = app
  const last = logger.last()
  const lastError = withoutQuotes(last?.message ?? '')
  const at = Date.now()
  const what = message
    ? `What the app said: ${scrub(message)}`
    : last && `Last error (${last.at}, ${last.source}): ${lastError}`
  const head = [
    `${PRODUCT} ${VERSION} (${BUILD}, ${platform} ${arch}, ${engine.name} ${engine.version}), Manga workspace`,
    `Report made ${new Date(at).toISOString()}`,
    what,
    context && `Where: ${scrub(context)}`,
  ]
  return {
    at,
    summary: scrub(summary || lastError || 'A problem in the app')
      .replace(/\s+/g, ' ')
      .slice(0, 120),
    text: [...head.filter(Boolean), '', '--- Recent log ---', withoutQuotes(logger.tail(LOG_LINES))].join('\n'),
  }
}

export function mangaSupport(ctx: Context, channels: MangaChannels) {
  let pendingReport: ReturnType<typeof reportOf> | null = null

  function forget() {
    pendingReport = null
  }

  function open(request: Partial<SupportRequest>) {
    pendingReport = request.report ? reportOf(ctx, request) : null
    showStudio(ctx, { path: PAGES.support })
  }

  channels.on('xm:open-support', ([given]) => {
    const { report, summary, message, context } = recordOf(given)
    open({
      report: report === true,
      summary: cutText(summary, 200),
      message: cutText(message, 1_500),
      context: cutText(context, 300),
    })
  })

  channels.handle('xm:error-report', (_given, { address }) => {
    if (!pendingReport || pathnameOf(address) !== PAGES.support) return null
    const { at, ...report } = pendingReport
    forget()
    return Date.now() - at <= REPORT_KEEPS_MS ? report : null
  })

  channels.on('xm:error-report-sent', forget)
  channels.on('xm:log', ([level, , message]) =>
    ctx.logger.log(oneOf(['error', 'warn'], level) ?? 'info', 'studio', cutText(message, 1_500)),
  )

  return { open, forget }
}

export type MangaSupport = ReturnType<typeof mangaSupport>
