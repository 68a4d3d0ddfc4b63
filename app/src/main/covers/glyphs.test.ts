import { copyFileSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { ownFile } from '../../common/places.ts'
import { coverFontFiles, QF_COVER_FONTS, spells, thatSpell } from '../../shell/covers/cover-fonts.ts'
import { filesFor, type Glyph, glyphOutlines, shape, shapeAll } from './glyphs.ts'

const shipped = ownFile('shell/fonts/cover')
const folder = mkdtempSync(join(tmpdir(), 'glyphs-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('the shipped files are those of the table, each family with its licence', () => {
  const there = readdirSync(shipped)
  const files = coverFontFiles().map(font => font.file)
  expect(there.filter(name => /\.(woff2|ttf)$/.test(name)).sort()).toEqual(files.sort())
  expect(there.filter(name => name.endsWith('-LICENSE.txt'))).toHaveLength(QF_COVER_FONTS.length)
})

test.each([
  ['Cormorant Garamond', 500, false, 400, 'normal'],
  ['Cormorant Garamond', 650, false, 600, 'normal'],
  ['Montserrat', 800, false, 700, 'normal'],
  ['Cinzel', 700, true, 700, 'normal'],
  ['Bodoni Moda', 900, true, 400, 'italic'],
  ['Bodoni Moda', 'bold', false, 400, 'normal'],
])('%s at %s, italic %s', (family, wanted, italic, weight, style) => {
  expect(filesFor(family, wanted, italic)).toMatchObject({ family, weight, style })
})

test('outlines use absolute M, L, Q, C and Z with one decimal, whatever the typeface', () => {
  for (const { family, weights } of QF_COVER_FONTS) {
    const line = shape({ family, weight: weights[0], text: 'Affinity & Quiet, Vol. 3', size: 100 })
    expect(line.glyphs.length, family).toBeGreaterThan(15)
    for (const { d } of line.glyphs) {
      expect(d).toMatch(/^([MLQC](-?\d+(\.\d)?( |(?=[MLQCZ])))+|Z)*$/)
      expect(d).not.toMatch(/-0(?![.\d])/)
    }
    expect(line.width).toBeGreaterThan(300)
    expect(line.cap).toBeGreaterThan(50)
  }
})

test('letters stand where their advances, tracking and kerning put them', () => {
  const plain = shape({ family: 'Cinzel', text: 'AVA', size: 200 })
  const spaced = shape({ family: 'Cinzel', text: 'AVA', size: 200, tracking: 0.1 })
  expect(spaced.width).toBeCloseTo(plain.width + 40, 5)
  expect(spaced.glyphs.map((glyph, n) => glyph.x - plain.glyphs[n]!.x)).toEqual(
    [0, 20, 40].map(n => expect.closeTo(n, 0)),
  )
  const apart = ['A', 'V', 'A'].reduce((sum, text) => sum + shape({ family: 'Cinzel', text, size: 200 }).width, 0)
  expect(plain.width).toBeLessThan(apart)
  const [, space] = shape({ text: 'a b' }).glyphs
  expect(space).toMatchObject({ d: '' })
  expect(space!.w).toBeGreaterThan(10)
})

test('a letter comes from the file that has it, is left out where none has, and is then named', () => {
  const playfair = shape({ family: 'Playfair Display', text: 'Děti' })
  expect(playfair.glyphs).toHaveLength(4)
  expect(playfair.missing).toBeUndefined()
  expect(shape({ family: 'Playfair Display', text: 'De\u030cti' }).glyphs).toEqual(playfair.glyphs)
  const italiana = shape({ family: 'Italiana', text: 'Děti 雪雪' })
  expect(italiana.glyphs).toHaveLength(4)
  expect(italiana.missing).toBe('ě雪')
})

test('a mark that follows its letter stands over it in every typeface that has both', () => {
  const across = ({ d, x }: Glyph) => {
    const points = d.match(/-?[\d.]+/g)!.flatMap((n, i) => (i % 2 ? [] : Number(n) + x))
    return [Math.min(...points), Math.max(...points)] as const
  }
  for (const text of ['Adébáyọ̀', 'ADÉBÁYỌ̀', 'Ẹ́']) {
    const able = QF_COVER_FONTS.filter(({ family }) => spells(family, text))
    expect(able.length).toBeGreaterThan(20)
    for (const { family } of able) {
      const { glyphs } = shape({ family, text, size: 200, tracking: 0.3 })
      const [from, to] = across(glyphs[[...text.normalize('NFC')].length - 2]!)
      const [left, right] = across(glyphs.at(-1)!)
      expect((left + right) / 2, family).toBeGreaterThan(from)
      expect((left + right) / 2, family).toBeLessThan(to)
    }
  }
})

test.each([
  ['Salt 🌊: A Novel', 'Salt: A Novel'],
  ['Salt ⚓️ and Sea 🌊', 'Salt and Sea'],
  ['Sel 🌊 : roman', 'Sel : roman'],
  ['Salt 🌊Sea', 'Salt Sea'],
])('a picture in “%s” leaves no hole behind', (text, without) => {
  const [given, wanted] = [text, without].map(text => shape({ family: 'Cinzel', text }))
  expect(given.glyphs).toEqual(wanted.glyphs)
})

test('of a coloured heart only the heart is missing, and not the unseen mark that colours it', () => {
  expect(shape({ family: 'Parisienne', text: 'Love ❤️ 🍋' })).toMatchObject({ missing: '❤🍋', nowhere: '❤🍋' })
})

test.each([
  ['Źdźbło i żółć', 30],
  ['Hűvös őz', 30],
  ['İstanbul’un Kedisi', 30],
  ['Ķiršu Dārzs', 30],
  ['Fără știință și țară', 30],
  ['Người Đàn Bà Bí Ẩn', 20],
  ['Мастер и Маргарита', 11],
  ['Η Πόλη των Ανέμων', 1],
])('typefaces that spell "%s"', (words, least) => {
  const able = thatSpell(
    words,
    QF_COVER_FONTS.map(font => font.family),
  )
  expect(able.length).toBeGreaterThanOrEqual(least)
  expect(able.length).toBeLessThan(QF_COVER_FONTS.length)
  const isWhole = (family: string) => [words, words.toUpperCase()].every(text => !shape({ family, text }).missing)
  expect(QF_COVER_FONTS.map(({ family }) => family).filter(isWhole)).toEqual(able)
})

test('values out of range are held, unknown ones take their defaults', () => {
  const none = { glyphs: [], width: 0, ascent: 80, descent: 20, cap: 70, xh: 50 }
  expect(shape({ family: 'Lora', text: '' })).toEqual({ family: 'Lora', ...none })
  expect(shape({ family: 'Comic Face', text: 'A' }).family).toBe('Montserrat')
  const cap = shape({ text: 'A' }).cap
  for (const [size, times] of [
    [0, 1],
    ['big', 1],
    [null, 1],
    [-5, 0.01],
    [10_000, 40],
  ])
    expect(shape({ text: 'A', size }).cap).toBeCloseTo(cap * Number(times), 5)
  expect(shape({ text: 'AA', tracking: 5 })).toEqual(shape({ text: 'AA', tracking: 2 }))
  expect(shapeAll(Array.from({ length: 201 }, () => null))).toHaveLength(200)
  expect(shapeAll('AA')).toEqual([])
})

test('a broken font file is passed over', () => {
  const [latin, extended] = ['latin', 'latin-ext'].map(subset => `lora-${subset}-400-normal.woff2`)
  writeFileSync(join(folder, latin!), 'wOF2 and then nothing of the kind')
  copyFileSync(join(shipped, extended!), join(folder, extended!))
  const outlines = glyphOutlines(folder, QF_COVER_FONTS)
  const line = outlines.shape({ family: 'Lora', text: 'Děti' })
  expect(line.glyphs).toHaveLength(1)
  expect(line.missing).toBe('Dti')
  expect(outlines.shape({ family: 'Cinzel', text: 'A' })).toMatchObject({ family: 'Cinzel', glyphs: [], cap: 70 })
  expect(glyphOutlines(folder, []).shape({ family: 'Any', text: 'A' })).toMatchObject({ family: 'Any', width: 0 })
})
