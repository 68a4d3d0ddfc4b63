/*
 * Checks that the token and cookie of a removed account lead to nobody once another is added:
 * `lastId` keeps rising, so the first person gets id 1 and the next 2, although the list was empty
 * in between.
 */
import { expect, test } from 'vitest'
import { people } from './people.ts'

const empty = () => ({ people: [], accountTokens: {}, appTokens: {}, handoffs: {}, attests: {}, sessions: {} })

test('papers of an account that was given up never open the next one', () => {
  const { add, remove, giveAccountToken, byAccountToken, openSession, visitor } = people(empty())
  const first = add('x@x.example', 'her own words')
  const token = giveAccountToken(first)
  const [, session] = /=([^;]+)/.exec(openSession(first))!
  remove(first)
  add('nora@home.example', 'her own words')
  expect(byAccountToken(token)).toBeNull()
  expect(visitor({ cookies: new Map([['xt_session', session!]]) })).toBeNull()
})
