import type { Booted, Host } from './types.ts'

/** The studio and its services. Their code is loaded here, at the first need, and is no part of the suite's start. */
export async function started(host: Host): Promise<Booted> {
  return host.booted ?? (await import('./boot.ts')).boot(host)
}
