// Where a picture is asked for: described and drawn, or brought in from a file.

import type { ArtEntry } from '../../../common/records/book-record.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import type { KeptPicture, PictureWords } from '../../../main/publish/pictures/types.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { bar, setBar } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { hasWriter, needWriter } from '../kit/draft.ts'
import { draw, getReady, NOT_DRAWN, offerSetUp, stopDrawing } from './drawing.ts'
import { isShown, placeOf, type Screen, takePictures, tookPlace } from './screen.ts'
import { setIcon, setLabel, setText, type View } from './views.ts'

export interface Asking {
  key(): string
  placeholder?: string
  /** What is said of the picture, at the moment it is asked for. */
  pieces(): PictureWords
  /** The chapter that "Describe it for me" reads. */
  chapter?: number
  /** The box closes once its picture has come. */
  closes?: boolean
  added?(pieces: PictureWords): void
}

const LEAST_PCT = 2

/** Its `update` takes the picture that a new one would replace. */
export function askingBox(screen: Screen, asking: Asking): View<ArtEntry | undefined> {
  const { desk } = screen
  let old: ArtEntry | undefined
  let typed = false
  let said = { text: '', warns: false }

  const words = h('textarea', {
    rows: 2,
    maxlength: KEPT.picturePrompt,
    placeholder: asking.placeholder ?? 'What the picture shows',
    'aria-label': 'What the picture shows',
    oninput() {
      typed = true
      // Shown only for its drawing, it would close under the person's hands.
      screen.open ??= asking.key()
    },
  })
  const progress = bar(LEAST_PCT, 'The drawing')
  const drawButton = btn('sm primary', 'brush', 'Draw it', pressDraw)
  const ownButton = btn('sm', 'upload', 'Use my own', pressOwn, { title: 'A PNG or JPEG from this computer' })
  const describeButton = btn('sm quiet', 'sparkles', 'Describe it for me', pressDescribe, {
    title: 'The writer on this computer reads the chapter and suggests a picture',
  })
  const note = h('p.pub-note.art-said', { role: 'status' })
  const buttons = h('div.pub-buttons', drawButton, ownButton, asking.chapter ? describeButton : null)
  const element = h('div.art-ask', words, progress, buttons, note)

  const ownDrawing = () => (screen.drawing?.key === asking.key() ? screen.drawing : null)
  const request = () => ({ ...asking.pieces(), ...(old && { replace: old.id }) })

  function say(text: string, warns = false) {
    said = { text, warns }
    screen.paint()
    // The note is out of sight when another box has been opened meanwhile, and gives way to a drawing's progress.
    if (warns && screen.alive && (!element.checkVisibility() || ownDrawing())) QF.toast(text)
  }

  /** `prompt` is what the box held when the picture was asked for: what was typed since then stays. */
  function take({ rec, art, replaced }: KeptPicture, pieces: PictureWords, prompt: string) {
    typed = words.value !== prompt
    said = { text: '', warns: false }
    if (asking.closes && !typed && screen.open === asking.key()) screen.open = null
    tookPlace(screen, replaced, art.id)
    if (pieces.chapter) screen.heads.set(placeOf(screen, art), pieces.chapter)
    asking.added?.(pieces)
    takePictures(screen, rec)
  }

  async function pressDraw() {
    if (ownDrawing()) return stopDrawing(screen)
    if (screen.drawing) return QF.toast('One picture at a time: another is being drawn.')
    if (screen.starting) return
    const prompt = words.value
    if (!prompt.trim()) {
      const orElse = 'Say what the picture shows first, or press “Describe it for me”.'
      say(asking.chapter ? orElse : 'Say what the picture shows first.', true)
      return words.focus()
    }
    if (!(await getReady(screen))) return
    const pieces = request()
    const answer = await draw(screen, asking.key(), { prompt, ...pieces })
    if (answer?.ok) return take(answer, pieces, prompt)
    if (!screen.alive) return
    if (answer?.cancelled || answer?.code === 'stopped') return say('Stopped.')
    if (answer?.code !== 'no_art') return say(answer?.error || NOT_DRAWN, true)
    say('')
    offerSetUp(screen)
  }

  async function pressOwn() {
    const [pieces, prompt] = [request(), words.value]
    const answer = await QF.call('pub.artAdd', desk.rec.id, pieces).catch(() => null)
    if (!answer || 'cancelled' in answer) return
    if (!answer.ok) return say(answer.error || 'That picture couldn’t be added.', true)
    take(answer, pieces, prompt)
    if (answer.small && screen.alive) QF.toast('Added. It is small for print: under 1200 dots on its short side.')
  }

  function showReading(reading: boolean) {
    describeButton.ariaBusy = describeButton.ariaDisabled = reading ? 'true' : null
    setIcon(describeButton, reading ? icon('loader-circle', 'spin') : icon('sparkles'))
  }

  async function pressDescribe() {
    if (describeButton.ariaBusy) return
    showReading(true)
    await describe().finally(() => showReading(false))
  }

  async function describe() {
    const canWrite = await hasWriter()
    if (!screen.alive) return
    if (!canWrite) return void needWriter(desk)
    say('The AI is reading the chapter…')
    const before = words.value
    const { chapter } = asking
    const answer = await QF.call('pub.suggest', 'art-prompt', desk.rec.id, { chapter, list: screen.list }).catch(
      () => null,
    )
    if (!answer?.ok || !answer.text) {
      return say((!answer?.ok && answer?.error) || 'The AI couldn’t describe it. Write a line yourself.', true)
    }
    // Under whatever the person wrote while they waited.
    words.value = words.value === before ? answer.text : `${words.value}\n${answer.text}`.trim()
    typed = true
    say('')
  }

  function update(picture: ArtEntry | undefined) {
    old = picture
    element.hidden = !isShown(screen, asking.key())
    const prompt = picture?.prompt ?? ''
    if (!typed && words.value !== prompt) words.value = prompt

    const drawing = ownDrawing()
    if (progress.hidden !== !drawing) setIcon(drawButton, icon(drawing ? 'square' : 'brush'))
    progress.hidden = !drawing
    setBar(progress, Math.max(LEAST_PCT, drawing?.pct ?? 0))
    setLabel(drawButton, drawing ? 'Stop' : picture ? 'Draw it again' : 'Draw it')
    drawButton.classList.toggle('primary', !drawing)
    setText(note, drawing ? drawing.text : said.text)
    note.classList.toggle('warns', !drawing && said.warns)
  }

  return { element, update }
}
