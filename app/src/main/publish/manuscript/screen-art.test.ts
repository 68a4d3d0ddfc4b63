import sharp from 'sharp'
import { expect, test } from 'vitest'
import { pictures } from '../../../desktop/chromium/system/pictures.ts'
import { forScreen } from './screen-art.ts'

const drawn = (size: number, background: string) =>
  sharp({ create: { width: size, height: size, channels: 4, background } }).composite([
    { input: Buffer.from('<svg width="9" height="9"><rect width="9" height="9"/></svg>'), left: 0, top: 0 },
  ])
const cornersOf = async (made: Uint8Array) => {
  const { data, info } = await sharp(made).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return [[...data.subarray(0, 4)], [...data.subarray(-4)], info.width]
}
const [INK, WHITE] = [
  [0, 0, 0, 255],
  [255, 255, 255, 255],
]

test('ink on a see-through ground can be read on a black page too', async () => {
  const map = drawn(60, '#0000')
  for (const png of [await map.png().toBuffer(), await map.png({ palette: true }).toBuffer()])
    expect(await cornersOf(await forScreen(pictures, png))).toEqual([INK, WHITE, 60])
  expect(await cornersOf(await forScreen(pictures, await drawn(2400, '#0000').png().toBuffer()))).toEqual([
    INK,
    WHITE,
    2000,
  ])
})

test('a picture that nothing is seen through stays as it is', async () => {
  const opaque = await drawn(60, '#efe8d8').png().toBuffer()
  expect(await forScreen(pictures, opaque)).toBe(opaque)
})

test('a painting goes out as a JPEG, of a third of its size and less', async () => {
  const noise = { type: 'gaussian', mean: 128, sigma: 9 } as const
  const painted = await sharp({ create: { width: 300, height: 300, channels: 3, background: '#888', noise } })
    .png()
    .toBuffer()
  const made = await forScreen(pictures, painted)
  expect((await sharp(made).metadata()).format).toBe('jpeg')
  expect(made.length).toBeLessThan(painted.length / 3)
})
