import { expect, test } from 'vitest'
import { pack, unpack } from '../bridge/wire.ts'
import { fromParcel, toParcel } from './parcel.ts'

const long = '“Ten carts.” '.repeat(100_000)
const deepIn = (value: unknown) => ({ kind: 'answer', rows: [{ n: 1 }, { n: 2, left: undefined, value }] })

test.each(
  Object.entries({
    plain: [null, true, 1.5, 'words'],
    'a long text': long,
    'a long text with bytes': [long, new Uint8Array([1, 2])],
    'no number': Number.NaN,
    'a big number': 2n ** 70n,
    'a date': new Date(5),
    'a map': new Map([['a', new Set([1])]]),
  }),
)('%s crosses as it is, however deep it lies among plain data', (_, value) => {
  expect(fromParcel(toParcel(deepIn(value)))).toEqual(deepIn(value))
  expect(unpack(pack(deepIn(value)))).toEqual(deepIn(value))
})

test('what can’t cross is refused', () => {
  const ring: unknown[] = []
  ring.push(ring)
  for (const value of [() => 1, Symbol('s'), ring, { '\u0000': 'date' }])
    expect(() => toParcel(deepIn(value))).toThrow()
})
