import { expect, test } from 'vitest'
import type { Context } from '../../main/context.ts'
import { audioAccount } from './account.ts'
import type { Prefs } from './prefs.ts'

test.each([
  ['asked once more with the new one', false, ['old', 'new']],
  ['never asked with the next person’s', true, ['old']],
])('what is refused for its token is %s', async (_, isSomebodyElse, asked) => {
  const person = new AbortController()
  const tokens: string[] = []
  let token = 'old'
  const account = {
    here: person.signal,
    token: { get: () => 'signed in' },
    siteToken: { get: () => token },
    async api() {
      tokens.push(token)
      return { status: token === 'old' ? 401 : 200, json: null }
    },
  }
  async function status() {
    token = 'new'
    if (isSomebodyElse) person.abort()
  }
  const ctx = { account, ai: { status }, views: {}, UA: {} } as unknown as Context
  await audioAccount(ctx, {} as Prefs).call('lib_delete', { id: 1 })
  expect(tokens).toEqual(asked)
})
