// Three roads that follow each other on one profile.

import { test } from 'vitest'
import { PAINTER, WRITER } from '../../stand-ins/world.ts'
import { arrive, NEW_PROFILE, setUpAi } from './arrive.ts'
import { backupRoad } from './backup.ts'
import { type Book, bookRoad } from './book.ts'
import { publishRoad } from './publish.ts'
import { ROAD, testedWalk, walkForThisFile } from './road.fixture.ts'

const walk = await walkForThisFile(NEW_PROFILE)
/**
 * The first test sets it and the second publishes it, so the tests must run in this order; without
 * the first there is no title to look for.
 */
let book: Book

test('from a new profile, an idea becomes a chapter, which is finished: check, cover, audiobook', ROAD, async () => {
  walk.suite.world.steerVoices({ tones: true })
  await arrive(walk, 'Write a book', WRITER.name)
  await setUpAi(walk.suite, 'Book covers', PAINTER.name)
  await setUpAi(walk.suite, 'Audio', 'Kokoro')
  book = await bookRoad(walk)
})

test('that title gets its e-book, interior, printed cover, store and sales', ROAD, () => publishRoad(walk, book))

test('all is backed up, hidden from the next person, and restored into an empty profile', ROAD, async () => {
  await backupRoad(walk, async work => {
    const elsewhere = await testedWalk({ signedIn: true })
    try {
      await work(elsewhere)
      await elsewhere.finish()
    } finally {
      await elsewhere.suite.end()
    }
  })
  // It quits the suite, starts it again and runs the proofs that all three tests gave to this
  // walk, so it has to come after the last step. The second computer had its own finish before it
  // was ended.
  await walk.finish()
})
