import { expect, test } from 'vitest'
import { type Box, balloon } from './manga-letters.ts'

/** A pen whose letters are half as wide as they are tall, and Japanese ones as wide. */
function testPen() {
  const drawn: { text: string; left: number; top: number; size: number; wide: number }[] = []
  const pen = {
    font: '',
    beginPath: () => {},
    ellipse: () => {},
    lineTo: () => {},
    closePath: () => {},
    fill: () => {},
    stroke: () => {},
    measureText: (text: string) => ({
      width: Array.from(text, letter => (letter > '\u3000' ? 1 : 0.5) * size()).reduce((sum, wide) => sum + wide, 0),
    }),
    fillText(text: string, x: number, y: number) {
      const { width } = pen.measureText(text)
      drawn.push({ text, left: x - width / 2, top: y - size() / 2, size: size(), wide: width })
    },
  }
  const size = () => Number(/(\d+)px/.exec(pen.font)?.[1])
  return { pen: pen as unknown as CanvasRenderingContext2D, drawn }
}

const NARROW: Box = [40, 460, 400, 380]

test.each([
  ['a short line', 'Hold her steady!', 24],
  ['a sound', 'KRAKADOOOOOOOOOM!!!', 24],
  ['a longer sound', `A${'A'.repeat(60)}RGH!`, 14],
  ['a speech', 'We go on. Whatever is out there, it has been waiting for us since the first ferry. '.repeat(5), 14],
  ['Thai', 'เราต้องไปต่อไม่ว่าข้างนอกนั่นจะมีอะไรก็ตามมันรอเรามาตั้งแต่เรือลำแรกแล้ว', 24],
  ['Japanese', '「離せ！」と海は叫んだ。だが、波は白い手のように舟をつかんで離さなかった。'.repeat(4), 16],
])('a balloon holds all of %s, inside its panel', (_, said, smallest) => {
  const { pen, drawn } = testPen()
  balloon(pen, said, NARROW, true)
  expect(
    drawn
      .map(({ text }) => text)
      .join('')
      .replaceAll(' ', ''),
  ).toBe(said.replaceAll(' ', ''))
  const [left, top, width, height] = NARROW
  for (const line of drawn) {
    expect(line.left).toBeGreaterThan(left)
    expect(line.left + line.wide).toBeLessThan(left + width)
    expect(line.top).toBeGreaterThan(top)
    expect(line.top + line.size).toBeLessThan(top + height)
  }
  expect(drawn[0].size).toBeGreaterThanOrEqual(smallest)
})

test('lines stay as they were typed, and no Japanese line begins with a small letter or a full stop', () => {
  const { pen, drawn } = testPen()
  balloon(pen, 'BOOM!\nboom…', NARROW, false)
  balloon(pen, 'あっっ。'.repeat(20), NARROW, false)
  balloon(pen, 'あ，'.repeat(60), NARROW, false)
  const [first, second, ...others] = drawn.map(({ text }) => text)
  expect([first, second]).toEqual(['BOOM!', 'boom…'])
  expect(others.filter(text => !text.startsWith('あ'))).toEqual([])
})

test.each([' ', '\u00a0', '\u202f'])('no line parts a French mark from its word, after “%s”', blank => {
  const { pen, drawn } = testPen()
  const said = 'Où vas-tu ? « À la mer ! »'.replace(/ (?=[?!»])/g, blank)
  for (let n = 1; n < 20; n++) balloon(pen, `${'a'.repeat(n)} ${said} ${said}`, NARROW, false)
  expect(drawn.length).toBeGreaterThan(50)
  expect(drawn.filter(({ text }) => /^\s*[?!»]|«\s*$/.test(text))).toEqual([])
})

test.each([
  ['רוץ!', 'rtl'],
  ['Run!', 'ltr'],
])('“%s” has its exclamation mark at its end', (said, direction) => {
  const { pen } = testPen()
  balloon(pen, said, NARROW, false)
  expect(pen.direction).toBe(direction)
})
