// The AI companies whose keys the studio can use, and the forms of keys, models and owners.

import { isRecord, recordOf } from '../../../common/values.ts'
import type { KeyChoice, KeyJob } from '../../host/channels.ts'
import providers from './own-key-providers.json'

export interface Provider extends Record<KeyJob, boolean> {
  label: string
  /** A request that tries a key without using it; '' where the company has none. */
  test: string
  /** How the key goes on that request. */
  auth: string
  /** The request reads billing, which a working key need not be allowed to. */
  forbiddenOk: boolean
}

/** By the site's own ids, in the order of every list of them. */
export const PROVIDERS: ReadonlyMap<string, Provider> = new Map(Object.entries(providers))

export const ROLES: readonly KeyJob[] = ['text', 'image']

export const labelOf = (id: string) => PROVIDERS.get(id)?.label ?? id

export const plausible = (key: string) => /^[\x21-\x7e]{20,400}$/.test(key)
export const mask = (key: string) => (key.length <= 12 ? '••••' : `${key.slice(0, 6)}••••${key.slice(-4)}`)
export const isOwnerTag = (tag: string) => /^[0-9a-f]{8,64}$/.test(tag)

export const okModel = (model: unknown): model is string =>
  typeof model === 'string' && /^[A-Za-z0-9][\w.:/+@-]{0,119}$/.test(model)

/** What is left of a wish with these keys; a job without a company goes to the first key that can do it. */
export function cleanChoice(wish: unknown, ids: readonly string[]) {
  const choice: KeyChoice = {}
  for (const job of ROLES) {
    const able = ids.filter(id => PROVIDERS.get(id)?.[job])
    const { provider, model } = recordOf(isRecord(wish) && wish[job])
    const wished = able.find(id => id === provider)
    if (wished) choice[job] = { provider: wished, model: okModel(model) ? model : '' }
    else if (able.length) choice[job] = { provider: able[0], model: '' }
  }
  return choice
}
