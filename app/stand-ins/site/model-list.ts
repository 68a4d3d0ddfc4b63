// The signed list of models that the studio site publishes: here, the stand-in models.

import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto'
import { publishedList } from '../models.ts'
import type { Routes } from './http.ts'

export const LIST_PATH = '/assets/local-models/catalog-v2.json'

/** What stands before the 32 bytes of an Ed25519 key in the form that the runtime reads. */
const KEY_HEAD = Buffer.from('302e020100300506032b657004220420', 'hex')

/** No secret: anybody can work it out, and only a suite that is handed `publicKey` believes it. */
const key = createPrivateKey({
  key: Buffer.concat([KEY_HEAD, createHash('sha256').update('The stand-in list of models').digest()]),
  format: 'der',
  type: 'pkcs8',
})

export const publicKey = createPublicKey(key).export({ format: 'der', type: 'spki' }).subarray(-32).toString('base64')

export function signedList(list: object = publishedList()) {
  const text = JSON.stringify(list)
  return { text, signature: `${sign(null, Buffer.from(text), key).toString('base64')}\n` }
}

export const modelList = (): Routes => ({
  [`GET ${LIST_PATH}`]: () => ({ headers: { 'Content-Type': 'application/json' }, body: signedList().text }),
  [`GET ${LIST_PATH}.sig`]: () => ({ headers: { 'Content-Type': 'text/plain' }, body: signedList().signature }),
})
