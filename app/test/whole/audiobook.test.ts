import { test } from 'vitest'
import { arrive, NEW_PROFILE } from './arrive.ts'
import { audiobookRoad } from './audiobook.ts'
import { ROAD, walkForThisFile } from './road.fixture.ts'

const walk = await walkForThisFile(NEW_PROFILE)

test('from a new profile, an EPUB becomes an audiobook that is listened to and exported', ROAD, async () => {
  await arrive(walk, 'Make an audiobook', 'Kokoro')
  await audiobookRoad(walk)
  await walk.finish()
})
