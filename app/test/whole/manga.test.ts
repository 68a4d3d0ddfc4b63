/*
 * Takes one idea from a new profile to an exported manga page, then checks for faults and that the
 * page outlasts a restart.
 */
import { test } from 'vitest'
import { PAINTER, WRITER } from '../../stand-ins/world.ts'
import { arrive, NEW_PROFILE } from './arrive.ts'
import { mangaRoad } from './manga.ts'
import { ROAD, walkForThisFile } from './road.fixture.ts'

const walk = await walkForThisFile(NEW_PROFILE)

test('from a new profile, an idea becomes a manga page that is exported', ROAD, async () => {
  await arrive(walk, 'Draw a manga or comic', PAINTER.name, `${WRITER.name} (writer)`)
  await mangaRoad(walk)
  await walk.finish()
})
