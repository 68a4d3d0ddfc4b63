import type { Page, PartitionEvents, Permission, SchemeHandler, StoredKind } from '../../page-types.ts'
import { createFetch } from '../client.ts'
import type { Session } from '../connection.ts'
import type { Desk, HeadersHook, LivePartition, RequestHook } from '../desk.ts'
import { createEvents } from '../events.ts'
import { createCookies } from './cookies.ts'
import type { Jar } from './engine.ts'
import { matcher } from './patterns.ts'

const PERMISSIONS: Record<Permission, string[]> = {
  'clipboard-write': ['clipboardSanitizedWrite'],
  'clipboard-read': ['clipboardReadWrite'],
  // Needs no leave of this engine.
  fullscreen: [],
  notifications: ['notifications'],
  media: ['audioCapture', 'videoCapture'],
  'screen-capture': ['displayCapture'],
  device: ['nfc'],
  geolocation: ['geolocation'],
  other: ['backgroundSync', 'idleDetection', 'localFonts', 'midi', 'sensors', 'windowManagement'],
}

const STORED: Record<StoredKind, string> = {
  cookies: 'cookies',
  localStorage: 'local_storage',
  indexedDB: 'indexeddb',
  cacheStorage: 'cache_storage',
  serviceWorkers: 'service_workers',
}

const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : 'null')

export function createPartition(desk: Desk, name: string, jar: Jar): LivePartition {
  const events = createEvents<PartitionEvents>(desk.log)
  const handlers = new Map<string, SchemeHandler>()
  let own = ''
  let requestHook: RequestHook | null = null
  let headersHook: HeadersHook | null = null
  let allowed: ((page: Page | null, permission: Permission) => boolean) | null = null

  const engine = async () => {
    await desk.ready
    return jar.engine()
  }
  const cookies = createCookies({ engine, isUnused: jar.isUnused }, events)
  const livePages = () => [...desk.pages.values()].filter(entry => entry.page.partition === partition)

  function allows(page: Page, permission: Permission) {
    try {
      return allowed?.(page, permission) ?? false
    } catch (error) {
      desk.log(error)
      return false
    }
  }

  /** The engine knows origins, not pages: what one page of an origin may do is granted to the origin. */
  async function permit(page: Page, address: string) {
    const origin = originOf(address)
    if (origin === 'null') return
    const same = livePages()
      .map(entry => entry.page)
      .filter(entry => entry !== page && originOf(entry.address()) === origin)
    const asking = [page, ...same]
    const granted = Object.entries(PERMISSIONS).flatMap(([permission, names]) =>
      asking.some(entry => allows(entry, permission as Permission)) ? names : [],
    )
    const { browser, contextId } = await engine()
    await browser.browser.send('Browser.grantPermissions', {
      origin,
      permissions: granted as never,
      browserContextId: contextId,
    })
  }

  async function clearStored(kinds: StoredKind[]) {
    if (jar.isUnused()) return
    const rest = kinds.filter(kind => kind !== 'cookies')
    if (kinds.includes('cookies')) await cookies.clear()
    if (!rest.length) return
    const open = livePages()[0]
    const clear = (session: Session) =>
      session.send('Storage.clearDataForOrigin', {
        origin: '*',
        storageTypes: rest.map(kind => STORED[kind]).join(','),
      })
    if (open) return void (await clear(await open.session()))
    const { browser } = await engine()
    const { session, targetId } = await (await engine()).openTarget()
    await clear(session)
    browser.browser.tell('Target.closeTarget', { targetId })
  }

  const partition: LivePartition = {
    name,
    events,
    on: events.on,
    once: events.once,
    engine,
    fetch: createFetch(() => own || desk.userAgent(), cookies),
    setCookie: cookies.set,
    cookies: cookies.get,
    removeCookie: cookies.remove,
    clear: clearStored,
    ownUserAgent: () => own || desk.userAgent(),
    setUserAgent(text) {
      own = text
      for (const { page } of livePages()) page.setUserAgent(text)
    },
    onPermission(handler) {
      allowed = handler
      for (const { page } of livePages()) permit(page, page.address()).catch(desk.log)
    },
    allows,
    permit,
    beforeRequest(patterns, hook) {
      requestHook = hook && { matches: matcher(patterns), run: hook }
    },
    beforeHeaders(patterns, hook) {
      headersHook = hook && { matches: matcher(patterns), run: hook }
    },
    hooksFor: address => ({
      request: requestHook?.matches(address) ? requestHook.run : undefined,
      headers: headersHook?.matches(address) ? headersHook.run : undefined,
    }),
    handleScheme(scheme, handler) {
      if (!desk.schemes.has(scheme)) throw new Error(`The scheme “${scheme}” was not declared.`)
      handlers.set(scheme, handler)
      return () => {
        if (handlers.get(scheme) === handler) handlers.delete(scheme)
      }
    },
    schemeHandler: scheme => handlers.get(scheme),
    tellCookies: cookies.tellChanges,
  }
  return partition
}
