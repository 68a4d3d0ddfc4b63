import { readdirSync } from 'node:fs'
import { expect, onTestFinished, test } from 'vitest'
import { testCovers } from '../../../main/covers/covers.fixture.ts'
import { answersOf, storedCover } from '../../pages/covers/covers.fixture.ts'
import { desks } from '../desk.fixture.ts'

const open = desks()

test('a picture without its cover is not saved; once the cover can be drawn, it is', async () => {
  const covers = testCovers({ painter: false, writer: false })
  onTestFinished(covers.end)
  const cover = await storedCover(covers)
  const read = covers.ctx.api['covers.get']
  Object.assign(covers.ctx.api, { 'covers.get': () => ({ ok: false, error: 'Gone' }) })
  const { group, toast, pub } = await open({
    section: 'market',
    patch: { title: 'Salt', parts: { cover: `cover:${cover.id}` } },
    answers: answersOf(covers),
  })
  const save = group('Square post').getByRole('button', { name: 'Save' })
  await save.click()
  await toast('The cover couldn’t be drawn. Open it in the cover maker and try again.')
  expect(readdirSync(pub.saveFolder)).toEqual([])

  Object.assign(covers.ctx.api, { 'covers.get': read })
  await save.click()
  await toast('Saved: Salt (square post).png')
}, 60_000)
