import { expect, test } from 'vitest'
import { bookShape } from './mockup-book.ts'
import { footLine, lines, type Pen, setText } from './mockup-paint.ts'

/** Every letter is as wide as the face is high. */
function squareLetters() {
  const written: string[] = []
  const size = () => Number(/([\d.]+)px/.exec(pen.font)?.[1])
  const pen = {
    font: '1px any',
    measureText: (text: string) => ({ width: text.length * size() }),
    fillText: (text: string) => void written.push(text),
  } as unknown as Pen
  return { pen, written, size }
}

test('the standing book is centred, and its spine follows its pages within bounds', () => {
  const shape = (pages?: number) => bookShape({ width: 1600, height: 2560 }, 800, 1376, 1056, pages)
  expect(shape(300).left).toBeCloseTo(472.87)
  expect(shape(300).right).toBeCloseTo(1127.13)
  expect([undefined, 0, 40, 600].map(pages => shape(pages).s.toFixed(2))).toEqual([
    '109.56',
    '109.56',
    '39.60',
    '145.20',
  ])
})

test.each([
  [' salt \n and  tide ', undefined, ['salt and', 'tide']],
  ['a cartographer is', undefined, ['a', 'cartographer', 'is']],
  ['salt, an old map', 1, ['salt…']],
  ['estuary crossing', 1, ['estuary…']],
  ['  ', 1, []],
  ['潮は自分の帳簿を、つける。', undefined, ['潮は自分の帳簿', 'を、つける。']],
  ['他再也沒有回來過……', undefined, ['他再也沒有回來', '過……']],
  ['顧小滿忽然低聲說：走。', undefined, ['顧小滿忽然低聲', '說：走。']],
])('%j in lines of eight letters, at most %s', (text, limit, expected) => {
  expect(lines(squareLetters().pen, text, 8, limit)).toEqual(expected)
})

test('words are made smaller before they are cut, and no words take no room', () => {
  const { pen, written, size } = squareLetters()
  const set = (text: string) => setText(pen, text, 0, 7, 800, { size: 100, limit: 1 })
  expect(set('')).toBe(7)
  expect(set('salt tide')).toBeCloseTo(7 + 100 * 0.93 ** 2 * 1.22)
  set('salt and the long tide')
  expect(size()).toBeCloseTo(100 * 0.93 ** 10)
  expect(written).toEqual(['salt tide', 'salt and…'])
})

test('a word wider than its box is made smaller, so that it stays on the picture', () => {
  const { pen, written, size } = squareLetters()
  setText(pen, 'Extraordinary', 0, 0, 800, { size: 100 })
  expect([written, 13 * size() <= 800]).toEqual([['Extraordinary'], true])
})

test.each([
  ['Şimdi kitapçılarda', 'tr', 'ŞİMDİ KİTAPÇILARDA', true],
  ['Coming in April', 'en', 'COMING IN APRIL', true],
  ['صدر الآن', 'ar', 'صدر الآن', false],
  ['अब उपलब्ध', 'hi', 'अब उपलब्ध', false],
])('at the foot %s (%s) stands as %s, and letters that join stay joined', (foot, language, capitals, spaced) => {
  const { pen, written } = squareLetters()
  footLine(Object.assign(pen, { canvas: { width: 1000, height: 1000 } }), foot, 0, language)
  expect(written).toEqual([spaced ? [...capitals].join('\u200a') : capitals])
})
