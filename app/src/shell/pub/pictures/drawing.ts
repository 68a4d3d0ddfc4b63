// The one drawing that a title has under way: asked for by this screen, or found when it opened.

import type { PictureToDraw } from '../../../main/publish/pictures/types.ts'
import { QF } from '../../lib.ts'
import type { PubEvent } from '../desk.ts'
import { goToSetUp, readArtState, readPictures, type Screen, tookPlace } from './screen.ts'

export const NOT_DRAWN = 'The picture couldn’t be drawn. Try again.'

export function offerSetUp({ art, desk }: Screen) {
  const words = art?.downloading
    ? 'The art model is still downloading. Pictures can be drawn as soon as it finishes.'
    : 'Set up the AI that draws first: a free art model on this computer.'
  QF.toast(words, { ms: 9000, action: 'Set it up', onAction: () => goToSetUp(desk) })
}

/** True when a drawing can be asked for. The record is saved by then, so that the look on screen is the look drawn. */
export async function getReady(screen: Screen) {
  screen.starting = true
  const model = (await readArtState(screen))?.art
  if (model) await screen.desk.flush()
  screen.starting = false
  if (!screen.alive) return false
  screen.paint()
  if (!model) offerSetUp(screen)
  return !!model
}

export async function draw(screen: Screen, key: string, picture: PictureToDraw) {
  const { id, picture: look } = screen.desk.rec
  screen.drawing = { key, mine: true, text: 'Starting…', pct: 0 }
  screen.paint()
  const answer = await QF.call('pub.artDraw', id, { key, style: look.style, ...picture }).catch(() => null)
  screen.drawing = null
  return answer
}

export function stopDrawing({ desk, drawing }: Screen) {
  if (drawing) drawing.stopAsked = true
  QF.call('pub.artStop', desk.rec.id).catch(() => {})
}

export async function findDrawing(screen: Screen) {
  const found = (await readArtState(screen))?.drawing
  if (found) screen.drawing ??= { ...found, mine: false }
  screen.paint()
}

export function hearProgress(screen: Screen, message: PubEvent) {
  const { drawing, desk } = screen
  if (message.type !== 'art' || message.id !== desk.rec.id || !drawing) return
  if (!message.done) {
    drawing.text = message.text
    drawing.pct = Math.max(drawing.pct, message.pct)
  } else if (!drawing.mine) {
    screen.drawing = null
    tookPlace(screen, message.replaced, message.artId)
    // Whoever asked for it is gone, and the reason with them.
    if (!message.ok) QF.toast(drawing.stopAsked ? 'Stopped.' : NOT_DRAWN)
    readPictures(screen)
  }
  screen.paint()
}
