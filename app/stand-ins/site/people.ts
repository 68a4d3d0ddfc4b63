// Who has an account, who is signed in where, and the short-lived papers that pass between the two services.

import { randomBytes } from 'node:crypto'
import type { Ask } from './http.ts'

export interface Person {
  id: number
  email: string
  name: string
  password: string
  /** Two-step sign-in: the code that is right now, and one that works once. */
  code?: string
  recovery?: string
}

export interface Session {
  person: number
  /** The site waits for the two-step code. */
  waiting: boolean
  tries: number
  csrf: string
}

/** Plain data, so that a run can go on where the last one ended. */
export interface Held {
  people: Person[]
  /** The highest id that was ever given: papers of somebody who is gone must not open the next one's account. */
  lastId?: number
  /** Account tokens, app tokens, hand-offs and attestations, each to a person's id. */
  accountTokens: Record<string, number>
  appTokens: Record<string, number>
  handoffs: Record<string, number>
  attests: Record<string, number>
  /** Signed-in browsers of the studio site, by cookie. */
  sessions: Record<string, Session>
}

/** How the services' tokens begin. */
const ACCOUNT_TOKEN = 'qfa_'
const APP_TOKEN = 'xts_'
export const COOKIE = 'xt_session'
export const ADA: Person = { id: 1, email: 'ada@quillane.example', name: 'Ada Quill', password: 'ink and paper' }
export const BRAM: Person = { id: 2, email: 'bram@quillane.example', name: 'Bram Forge', password: 'hammer and tongs' }
export const CLEO: Person = {
  id: 3,
  email: 'cleo@quillane.example',
  name: 'Cleo Two',
  password: 'belt and braces',
  code: '123456',
  recovery: 'spare-key-1',
}

const secret = () => randomBytes(24).toString('base64url')

/** Without letters and digits that look alike: the person types it once. */
const TYPED = 'abcdefghijkmnpqrstuvwxyz23456789'
const newPassword = () =>
  Array.from(randomBytes(16), byte => TYPED[byte % TYPED.length])
    .join('')
    .replace(/.{4}(?=.)/g, '$&-')

/**
 * Gives the ready-made accounts passwords of their own: the ones above are there for everybody to read, and any user of
 * the computer can reach the site. Answers whether there was one to change.
 */
export function changePasswords(people: readonly Person[]) {
  const open = people.filter(({ id, password }) => [ADA, BRAM, CLEO].some(p => p.id === id && p.password === password))
  for (const person of open) person.password = newPassword()
  return open.length > 0
}

function take(table: Record<string, number>, paper: unknown) {
  const key = String(paper)
  const id = Object.hasOwn(table, key) ? table[key] : undefined
  delete table[key]
  return id
}

const TRIES = 5
const MINUTE = 60_000

export function people(held: Held) {
  const misses = new Map<string, number[]>()
  const byId = (id: number | undefined) => held.people.find(person => person.id === id) ?? null
  const give = (table: Record<string, number>, person: Person, prefix = '') => {
    const paper = prefix + secret()
    table[paper] = person.id
    return paper
  }
  const sessionOf = ({ cookies }: Pick<Ask, 'cookies'>) => {
    const key = cookies.get(COOKIE) ?? ''
    return Object.hasOwn(held.sessions, key) ? held.sessions[key]! : null
  }

  const byEmail = (email: unknown) =>
    held.people.find(person => person.email === String(email).trim().toLowerCase()) ?? null

  return {
    byEmail,
    /** Whose password it is; 'wait' after too many wrong ones, at whichever door. */
    withPassword(email: unknown, password: unknown) {
      const name = String(email).trim().toLowerCase()
      const recent = (misses.get(name) ?? []).filter(at => Date.now() - at < MINUTE)
      if (recent.length >= TRIES) return 'wait'
      const person = byEmail(email)
      if (person && person.password === password) return person
      misses.set(name, [...recent, Date.now()])
      return null
    },
    add(email: string, password: string) {
      held.lastId = Math.max(held.lastId ?? 0, ...held.people.map(person => person.id)) + 1
      const person: Person = { id: held.lastId, email: email.toLowerCase(), name: email.split('@')[0]!, password }
      held.people.push(person)
      return person
    },
    remove(person: Person) {
      held.people = held.people.filter(other => other.id !== person.id)
    },

    giveAccountToken: (person: Person) => give(held.accountTokens, person, ACCOUNT_TOKEN),
    giveAppToken: (person: Person) => give(held.appTokens, person, APP_TOKEN),
    giveHandoff: (person: Person) => give(held.handoffs, person),
    giveAttest: (person: Person) => give(held.attests, person),
    byAccountToken: (token: string) => byId(held.accountTokens[token]),
    byAppToken: (token: string) => byId(held.appTokens[token]),
    dropAccountToken: (token: string) => void take(held.accountTokens, token),
    dropAppToken: (token: string) => void take(held.appTokens, token),
    /** Hand-offs and attestations work once. */
    useHandoff: (paper: unknown) => byId(take(held.handoffs, paper)),
    useAttest: (paper: unknown) => byId(take(held.attests, paper)),

    sessionOf,
    /** Whom the site's cookie signs in; nobody while a two-step code is missing. */
    visitor(ask: Pick<Ask, 'cookies'>) {
      const session = sessionOf(ask)
      return session && !session.waiting ? byId(session.person) : null
    },
    personOf: (session: Session) => byId(session.person)!,
    /** Answers the cookie that signs a browser in. */
    openSession(person: Person, waiting = false) {
      const key = secret()
      held.sessions[key] = { person: person.id, waiting, tries: 0, csrf: secret() }
      return `${COOKIE}=${key}; Path=/; HttpOnly; Secure; SameSite=Lax; Max-Age=2592000`
    },
    closeSession({ cookies }: Pick<Ask, 'cookies'>) {
      delete held.sessions[cookies.get(COOKIE) ?? '']
      return `${COOKIE}=; Path=/; Secure; Max-Age=0`
    },
  }
}

export type People = ReturnType<typeof people>
