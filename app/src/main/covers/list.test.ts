import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { QFTitleArt } from '../../shell/covers/title-art/index.ts'
import { plainPicture } from './covers.fixture.ts'
import { coverStore } from './store.ts'

test('a list says the same however a project was written, and reads none of its lettering', async () => {
  const root = mkdtempSync(join(tmpdir(), 'covers-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const store = coverStore(root, () => {})
  const { id } = store.create({ title: 'Соль, "arts":[{', about: '«arts»,"arts":['.repeat(150), genre: 'horror' })
  const facts = { w: 30, h: 20, prompt: 'о'.repeat(6000), seed: -1, model: '', own: true }
  for (let i = 0; i < 9; i++) store.addArtwork(id, await plainPicture(30, 20).png().toBuffer(), facts)
  const design = QFTitleArt.newDesign({ look: 'clean' })
  store.write({ ...store.existing(id), design, designs: [design] })
  const rows = store.list()
  expect(rows).toMatchObject([{ id, title: 'Соль, "arts":[{', genre: 'horror', hasArt: true }])
  expect(await store.listInTurns()).toEqual(rows)

  const file = join(root, id, 'project.json')
  const whole = readFileSync(file, 'utf8')
  // Whatever follows the words and the artwork in use is not read.
  writeFileSync(file, whole.replace('"kind":"art"', '"kind":"ar'))
  expect(store.list()).toEqual(rows)
  writeFileSync(file, JSON.stringify(Object.fromEntries(Object.entries(JSON.parse(whole)).reverse()), null, 2))
  expect(store.list()).toEqual(rows)
})

test('a cover whose artwork came after its editor was left is not shown as the empty ground', () => {
  const root = mkdtempSync(join(tmpdir(), 'covers-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const store = coverStore(root, () => {})
  const begun = store.create({ title: 'Salt', book: { ws: 'write', id: '7' } })
  const pictureOf = (letter: string) => `data:image/jpeg;base64,${letter.repeat(40)}`
  store.save(begun.id, begun, pictureOf('A'))
  const facts = { w: 2, h: 3, prompt: 'Salt', seed: 1, model: 'Painter', own: false }
  store.addArtwork(begun.id, new Uint8Array([1]), facts)
  expect(store.list()).toMatchObject([{ hasArt: true, thumb: '' }])
  store.save(begun.id, store.existing(begun.id), pictureOf('B'))
  store.addArtwork(begun.id, new Uint8Array([2]), facts)
  expect(store.list()).toMatchObject([{ hasArt: true, thumb: pictureOf('B') }])
})

test('a cover that was only begun is no picture for its book; lettering alone is', () => {
  const root = mkdtempSync(join(tmpdir(), 'covers-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const store = coverStore(root, () => {})
  const begun = store.create({ title: 'Salt', book: { ws: 'write', id: '7' } })
  const thumb = `data:image/jpeg;base64,${'A'.repeat(40)}`
  const shown = [null, QFTitleArt.newDesign({ look: 'clean' })].map(design => {
    store.save(begun.id, { ...begun, design }, thumb)
    return store.list()[0].thumb
  })
  expect(shown).toEqual(['', thumb])
})

test('a copy that a full disk cuts short is none', () => {
  const root = mkdtempSync(join(tmpdir(), 'covers-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const fillDisk = vi.fn()
  const store = coverStore(root, () => fillDisk())
  const { id } = store.create({ title: 'Salt' })
  // The copy's record is begun, and written whole after its artworks have come.
  fillDisk.mockImplementationOnce(() => {
    const copy = readdirSync(root).find(name => name !== id)!
    symlinkSync('/dev/full', join(root, copy, `project.json.tmp-${process.pid}`))
  })
  expect(() => store.duplicate(id)).toThrow('ENOSPC')
  expect(readdirSync(root)).toEqual([id])
})
