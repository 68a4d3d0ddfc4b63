// The scene's nine pictures, inside the script: it has no file to read. tools/scene-pictures draws them.

import face from './pictures/comic-face.jpg'
import fly from './pictures/comic-fly.jpg'
import robot from './pictures/comic-robot.jpg'
import eyes from './pictures/manga-eyes.jpg'
import impact from './pictures/manga-impact.jpg'
import leap from './pictures/manga-leap.jpg'
import rain from './pictures/toon-rain.jpg'
import rooftop from './pictures/toon-rooftop.jpg'
import umbrella from './pictures/toon-umbrella.jpg'

export const PICTURES = {
  'comic-face': face,
  'comic-fly': fly,
  'comic-robot': robot,
  'manga-eyes': eyes,
  'manga-impact': impact,
  'manga-leap': leap,
  'toon-rain': rain,
  'toon-rooftop': rooftop,
  'toon-umbrella': umbrella,
}

export type Picture = keyof typeof PICTURES
