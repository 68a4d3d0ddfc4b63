// Draws the nine pictures of the manga studio's generating scene, as JPEG files beside its script.
//   npx tsx tools/scene-pictures/make.ts

import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { face, fly, robot } from './comic.ts'
import { eyes, impact, leap } from './manga.ts'
import { rain, rooftop, umbrella } from './webtoon.ts'

const PICTURES = {
  'manga-eyes': eyes,
  'manga-impact': impact,
  'manga-leap': leap,
  'comic-robot': robot,
  'comic-fly': fly,
  'comic-face': face,
  'toon-rooftop': rooftop,
  'toon-umbrella': umbrella,
  'toon-rain': rain,
}

const folder = new URL('../../app/src/manga/page/scene/pictures/', import.meta.url)

for (const [name, draw] of Object.entries(PICTURES))
  await sharp(Buffer.from(draw()))
    .jpeg({ quality: 80, mozjpeg: true })
    .toFile(fileURLToPath(new URL(`${name}.jpg`, folder)))
