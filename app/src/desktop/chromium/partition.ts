import type { Page, PartitionEvents, Permission, SchemeHandler, StoredKind } from '../page-types.ts'
import { createFetch } from './client.ts'
import type { Session } from './connection.ts'
import { createCookies } from './cookies.ts'
import type { Desk, HeadersHook, LivePartition, RequestHook } from './desk.ts'
import type { Engine } from './engine.ts'
import { createEvents } from './events.ts'
import { matcher } from './patterns.ts'
import { fitPolicy } from './schemes.ts'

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

/** What a document can give up by itself, as its policy names it. */
const FEATURES: [Permission, string][] = [
  ['clipboard-write', 'clipboard-write'],
  ['clipboard-read', 'clipboard-read'],
  ['fullscreen', 'fullscreen'],
  ['media', 'microphone'],
  ['media', 'camera'],
  ['screen-capture', 'display-capture'],
  ['geolocation', 'geolocation'],
]

/** Sound of the suite's own schemes comes from the loopback address. */
const LOOPBACK = ['localNetworkAccess', 'loopbackNetwork']

const STORED: Record<StoredKind, string> = {
  cookies: 'cookies',
  localStorage: 'local_storage',
  indexedDB: 'indexeddb',
  cacheStorage: 'cache_storage',
  serviceWorkers: 'service_workers',
}

const originOf = (address: string) => {
  if (address.startsWith('file:')) return 'file:///'
  return URL.canParse(address) ? new URL(address).origin : 'null'
}

export function createPartition(desk: Desk, name: string, start: () => Promise<Engine>): LivePartition {
  const events = createEvents<PartitionEvents>(desk.log)
  const handlers = new Map<string, SchemeHandler>()
  const listeners = new Set<() => void>()
  let own = ''
  let requestHook: RequestHook | null = null
  let headersHook: HeadersHook | null = null
  let allowed: ((page: Page | null, permission: Permission) => boolean) | null = null

  const engine = async () => {
    await desk.ready
    return start()
  }
  const cookies = createCookies(engine, events)
  const changed = () => {
    for (const listener of listeners) listener()
  }
  const livePages = () => [...desk.pages.values()].filter(entry => entry.page.partition === partition)

  const streams = () => [...handlers.keys()].filter(scheme => desk.schemes.get(scheme)?.stream)

  function ask(page: Page, permission: Permission) {
    try {
      return allowed?.(page, permission) ?? false
    } catch (error) {
      desk.log(error)
      return false
    }
  }

  /** To the engine all files are one origin, so each of the suite's own documents gives up what its page may not do. */
  function refused(page: Page | null, address: string) {
    if (!page || !address.startsWith('file:')) return ''
    return FEATURES.filter(([permission]) => !ask(page, permission))
      .map(([, feature]) => `${feature}=()`)
      .join(', ')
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
      asking.some(entry => ask(entry, permission as Permission)) ? names : [],
    )
    const { browser, contextId } = await engine()
    const grant = (permissions: string[]) =>
      browser.browser.send('Browser.grantPermissions', {
        origin,
        permissions: permissions as never,
        browserContextId: contextId,
      })
    // Older engines don't know the permission, and don't ask for it.
    if (streams().length) await grant([...granted, ...LOOPBACK]).catch(() => grant(granted))
    else await grant(granted)
  }

  async function clearStored(kinds: StoredKind[]) {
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
    permit,
    beforeRequest(patterns, hook) {
      requestHook = hook && { matches: matcher(patterns), run: hook }
      changed()
    },
    beforeHeaders(patterns, hook) {
      headersHook = hook && { matches: matcher(patterns), run: hook }
      changed()
    },
    hooksFor: address => ({
      request: requestHook?.matches(address) ? requestHook.run : undefined,
      headers: headersHook?.matches(address) ? headersHook.run : undefined,
    }),
    handleScheme(scheme, handler) {
      if (!desk.schemes.has(scheme)) throw new Error(`The scheme “${scheme}” was not declared.`)
      handlers.set(scheme, handler)
      changed()
      return () => {
        if (handlers.get(scheme) !== handler) return
        handlers.delete(scheme)
        changed()
      }
    },
    schemeHandler: scheme => handlers.get(scheme),
    patterns: () => [
      { resourceType: 'Document', requestStage: 'Request' },
      { resourceType: 'Document', requestStage: 'Response' },
      ...[...handlers.keys()].map(scheme => ({ urlPattern: `${scheme}:*` })),
      // Which ones matter is decided here: the engine's patterns know no "this host and all below it".
      ...(requestHook || headersHook ? [{ urlPattern: 'http*' }] : []),
    ],
    onPatterns(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    async fitPolicy(session, event, page) {
      const schemes = streams()
      const given = refused(page, event.request.url)
      if (!schemes.length && !given) return false
      return fitPolicy(session, event, {
        schemes,
        origin: schemes.length ? await desk.media.origin() : '',
        refused: given,
      })
    },
    tellCookies: cookies.tellChanges,
  }
  return partition
}
