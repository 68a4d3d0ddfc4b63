import type { Desktop, Page, Partition } from '../../desktop/types.ts'

/** Most of a page and of a selection that is read. */
const MAX_HTML = 8 * 1024 * 1024
const MAX_SELECTION = 2_000_000
/** A world of the suite's own: the site's scripts neither see it nor change what it reads. */
const WORLD = 1207
/** A page busy with itself may never answer. */
const LONGEST_MS = 15_000

export const isWeb = (address: string) => /^https?:\/\//i.test(address)

/** The reading window's cookies: kept from run to run, apart from everything else, and asked for nothing. */
export function readingPartition(shell: Pick<Desktop, 'partition'>, onDownload: () => void): Partition {
  const partition = shell.partition('persist:xa-reading')
  partition.onPermission(() => false)
  partition.on('download', download => {
    download.cancel()
    onDownload()
  })
  return partition
}

/** Keeps the site's page to web addresses and to its own view: what would open a window opens in it. */
export function keepInView(page: Page) {
  page.on('window-request', ({ address, referrer, post }) => {
    if (!isWeb(address)) return
    const form = post && { post: post.body, headers: { 'content-type': post.contentType } }
    page.load(address, { referrer, ...form }).catch(() => {})
  })
  page.on('will-navigate', (event, address, isMainFrame) => {
    const isOwn = !isMainFrame && /^(?:about|blob|data):/i.test(address)
    if (!isWeb(address) && !isOwn) event.preventDefault()
  })
  page.on('will-redirect', (event, address) => {
    if (!isWeb(address)) event.preventDefault()
  })
}

const READ = `({
  html: (document.documentElement ? document.documentElement.outerHTML : '').slice(0, ${MAX_HTML}),
  selected: String(getSelection() || '').slice(0, ${MAX_SELECTION}),
})`

const textIn = (value: unknown, name: string, most: number) => {
  const text = typeof value === 'object' && value !== null ? (value as Record<string, unknown>)[name] : ''
  return typeof text === 'string' ? text.slice(0, most) : ''
}

/** The page on screen as it is at this moment, also while it still loads. */
export async function grab(page: Page) {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The page doesn’t answer')), LONGEST_MS)
  })
  try {
    const found = await Promise.race([page.runScriptApart(WORLD, READ), late])
    return {
      html: textIn(found, 'html', MAX_HTML),
      selected: textIn(found, 'selected', MAX_SELECTION),
      url: page.address(),
    }
  } finally {
    clearTimeout(timer)
  }
}
