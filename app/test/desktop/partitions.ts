import type {
  FetchOptions,
  Page,
  Partition,
  PartitionEvents,
  Permission,
  SchemeHandler,
  SchemeRequest,
} from '../../src/desktop/types.ts'
import { cookieJar, type Jar } from './client.ts'
import { type Call, emitter, type Firing, noted } from './recording.ts'

export type TestFetch = (
  address: string,
  options: FetchOptions | undefined,
  partition: TestPartition | null,
) => Promise<Response>

export interface TestPartition extends Partition, Firing<PartitionEvents> {
  readonly jar: Jar
  readonly userAgent: () => string
  readonly hooks: { request?: Parameters<Partition['beforeRequest']>; headers?: Parameters<Partition['beforeHeaders']> }
  /** What the permission handler answers; false without one. */
  allows(page: Page | null, permission: Permission): boolean
  /** Asks for an address of a declared scheme, as a page does. */
  open(address: string, request?: Partial<SchemeRequest>): ReturnType<SchemeHandler>
}

export function testPartition(calls: Call[], name: string, agent: () => string, fetch: TestFetch): TestPartition {
  const events = emitter<PartitionEvents>()
  const jar = cookieJar((cookie, removed) => events.fire('cookie-changed', cookie, removed))
  const schemes = new Map<string, SchemeHandler>()
  const hooks: TestPartition['hooks'] = {}
  let own = ''
  let permission: ((page: Page | null, permission: Permission) => boolean) | null = null

  const members: Omit<Partition, 'on' | 'once'> = {
    name,
    fetch: (address, options) => fetch(address, options, partition),
    setCookie: async ({ address, path = '/', secure = false, name, value, expires }) =>
      jar.put({ name, value, domain: new URL(address).hostname, path, secure, ...(expires ? { expires } : {}) }),
    cookies: async address => (address ? jar.for(address) : jar.all()),
    removeCookie: async (address, name) => jar.remove(address, name),
    clear: async kinds => {
      if (kinds.includes('cookies')) jar.clear()
    },
    setUserAgent: text => {
      own = text
    },
    onPermission: handler => {
      permission = handler
    },
    beforeRequest: (...hook) => {
      hooks.request = hook
    },
    beforeHeaders: (...hook) => {
      hooks.headers = hook
    },
    handleScheme: (scheme, handler) => {
      schemes.set(scheme, handler)
      return () => schemes.delete(scheme)
    },
  }
  const partition: TestPartition = Object.assign(noted(calls, 'partition', members), events, {
    jar,
    hooks,
    userAgent: () => own || agent(),
    allows: (page: Page | null, what: Permission) => permission?.(page, what) ?? false,
    open(address: string, request: Partial<SchemeRequest> = {}) {
      const handler = schemes.get(address.slice(0, address.indexOf(':')))
      if (!handler) throw new Error(`Nothing answers ${address}`)
      return handler({ method: 'GET', headers: {}, page: null, ...request, address })
    },
  })
  return partition
}
