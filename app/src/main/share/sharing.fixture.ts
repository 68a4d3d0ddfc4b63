// The whole main process, signed in, before the local accounts service: for the tests of sharing and readers.

import { request } from 'node:https'
import { afterAll, afterEach, vi } from 'vitest'
import { type AudioSuite, audioSuite, closeWorld, world } from '../../audio/host/host.fixture.ts'
import type { Api } from '../context.ts'

export const { services } = world
const opened: AudioSuite[] = []

afterEach(() => {
  vi.useRealTimers()
  services.troubles.length = 0
  services.asked.length = 0
})
afterAll(async () => {
  await Promise.all(opened.map(suite => suite.close()))
  await closeWorld()
})

type Answer<Name extends keyof Api> = Awaited<ReturnType<Api[Name]>>

export async function signedIn() {
  const suite = await audioSuite({ signedIn: true })
  opened.push(suite)
  const ask = <Name extends keyof Api>(name: Name, ...args: unknown[]) =>
    (suite.ctx.api[name] as (...args: unknown[]) => Promise<Answer<Name>>)(...args)

  async function ok<Name extends keyof Api>(name: Name, ...args: unknown[]) {
    const answer = await ask(name, ...args)
    if ((answer as { ok?: boolean }).ok !== true) throw new Error(`${name}: ${JSON.stringify(answer)}`)
    return answer as Extract<Answer<Name>, { ok: true }>
  }
  return { ...suite, ask, ok }
}

/** The requests to the accounts service whose path ends so. */
export const askedAt = (ending: string) => services.asked.filter(({ url }) => url.pathname.endsWith(ending))

/** A reader's visit; with `form`, its sending. */
export const visit = (address: string, form?: Record<string, string>) =>
  new Promise<{ status: number; text: string }>((resolve, reject) => {
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' }
    request(address, { method: form ? 'POST' : 'GET', headers, rejectUnauthorized: false }, async answer => {
      resolve({ status: answer.statusCode!, text: Buffer.concat(await answer.toArray()).toString() })
    })
      .on('error', reject)
      .end(form && String(new URLSearchParams(form)))
  })

export function later(ms: number) {
  const now = Date.now()
  vi.useFakeTimers({ toFake: ['Date'], now: now + ms })
}
