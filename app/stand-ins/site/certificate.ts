// A certificate for this computer's own names, made anew for each run and kept nowhere in the project.

import { generateKeyPairSync, randomBytes, sign } from 'node:crypto'

function der(tag: number, ...parts: (Uint8Array | string)[]): Buffer {
  const body = Buffer.concat(parts.map(part => Buffer.from(part)))
  if (body.length < 128) return Buffer.concat([Buffer.of(tag, body.length), body])
  // As short as it goes: browsers refuse a longer form.
  const length = body.length < 256 ? [0x81, body.length] : [0x82, body.length >> 8, body.length & 255]
  return Buffer.concat([Buffer.of(tag, ...length), body])
}

const sequence = (...parts: Uint8Array[]) => der(0x30, ...parts)
const id = (hex: string) => der(0x06, Buffer.from(hex, 'hex'))
const time = (at: number) => der(0x17, new Date(at).toISOString().replace(/^20|[-:T]|\.\d+/g, ''))

const ECDSA_WITH_SHA256 = sequence(id('2a8648ce3d040302'))
const COMMON_NAME = '550403'
const ALT_NAMES = '551d11'
const DAY = 86_400_000

const pem = (bytes: Buffer) =>
  `-----BEGIN CERTIFICATE-----\n${bytes.toString('base64').replace(/.{64}(?=.)/g, '$&\n')}\n-----END CERTIFICATE-----\n`

/** For `localhost` and 127.0.0.1, valid for a year: the suite may stay open for long. */
export function makeCertificate() {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const name = sequence(der(0x31, sequence(id(COMMON_NAME), der(0x0c, 'Local services'))))
  const names = sequence(der(0x82, 'localhost'), der(0x87, Buffer.of(127, 0, 0, 1)))
  const content = sequence(
    der(0xa0, der(0x02, Buffer.of(2))),
    der(0x02, Buffer.concat([Buffer.of(1), randomBytes(8)])),
    ECDSA_WITH_SHA256,
    name,
    sequence(time(Date.now() - DAY), time(Date.now() + 365 * DAY)),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    der(0xa3, sequence(sequence(id(ALT_NAMES), der(0x04, names)))),
  )
  const signature = sign('sha256', content, privateKey)
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: pem(sequence(content, ECDSA_WITH_SHA256, der(0x03, Buffer.of(0), signature))),
  }
}
