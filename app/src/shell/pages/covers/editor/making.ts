// Where a cover's two halves come from: artwork that is drawn or brought in, and lettering that is fitted to it.

import { refusal, WENT_WRONG } from '../../../../common/result.ts'
import type { AddedArt, CoversEvent } from '../../../../main/covers/types.ts'
import { QFCover } from '../../../covers/classic/index.ts'
import { QF } from '../../../lib.ts'
import { askCoverAi } from '../services.ts'
import { letterApart } from './letter-apart.ts'
import { setUpPainter } from './missing-art.ts'
import { paceAfter, timeInWords } from './pace.ts'
import { aboutBook, askWriter, hasTitle } from './suggestions.ts'
import type { Busy, Editor, Making, NewLettering } from './types.ts'

export const NO_AI = { art: null, writer: null, downloading: false }
const NOT_DRAWN = 'The artwork couldn’t be drawn. Try again.'

async function offerSetUp(E: Editor) {
  const choice = await QF.sheet({
    title: 'Choose the AI that draws',
    text: E.ai.downloading
      ? 'An AI model is still downloading. The artwork can be drawn as soon as it finishes.'
      : 'The artwork is drawn by an art model on this computer: free, private, downloaded once. You can also use a picture of your own.',
    buttons: [
      { label: 'Use my own picture', value: 'own' },
      { label: 'Not now', value: '' },
      { label: 'Set up the AI', kind: 'primary', value: 'ai' },
    ],
  })
  if (choice === 'own') return E.ownPicture()
  if (choice === 'ai') await setUpPainter(E)
}

let newest: Editor | null = null
const isOpen = (id: string) => newest?.alive === true && newest.doc.id === id

export function making(E: Editor): Making {
  newest = E

  async function loadAi() {
    const ai = (await askCoverAi()) ?? NO_AI
    const sameWriter = ai.writer?.name === E.ai.writer?.name
    Object.assign(E, { ai, aiKnown: true })
    if (!E.alive) return
    E.paintActions()
    // The chat box says who carries a change out.
    if (!sameWriter) E.paintSide()
  }

  function setBusy(kind: Busy, text = '') {
    Object.assign(E, { busy: kind, progress: text, pct: 0 })
    E.paintActions()
    E.setStatus('')
  }

  async function takeArt(file: string) {
    E.settle()
    E.artFailed = ''
    await E.useArt(file)
    if (!E.alive || E.doc.art !== file) return
    E.commit(true)
    E.repaint()
    E.paintTools()
    E.paintSide()
    E.paintActions()
  }

  function takeAdded({ art, arts }: AddedArt) {
    E.doc.arts = arts
    return takeArt(art.file)
  }

  /** For an empty Artwork box: a new idea for each drawing. */
  async function imagine() {
    E.doc.artIdea = ''
    if (E.ai.writer) {
      setBusy('art', 'Thinking of a picture…')
      const answer = await askWriter('art', { ...aboutBook(E), quick: true })
      if (answer.ok && !E.stopAsked) E.doc.artIdea = answer.text ?? ''
      if (!E.alive) return
      setBusy('art', 'Starting…')
    }
    E.putTextsBack()
  }

  function tellTime({ art }: AddedArt, seconds: number) {
    if (E.ai.art) E.ai.art.secs = paceAfter(E.ai.art.secs, seconds)
    E.setStatus(`Drawn in ${timeInWords(seconds)}${art.model && ` with ${art.model}`}.`)
    E.paintActions()
  }

  async function newArtwork() {
    if (!E.aiKnown) await loadAi()
    if (E.busy || !E.alive) return
    if (!E.ai.art) return offerSetUp(E)
    Object.assign(E, { stopAsked: false, artFailed: '' })
    setBusy('art', 'Starting…')
    if (!E.doc.artNote.trim()) await imagine()
    await E.save()
    if (E.stopAsked) return E.alive ? setBusy('') : undefined

    // A drawing goes on when the person leaves, so it also begins when they left while its picture was thought of.
    const brief = QFCover.artBrief(E.doc, E.doc.design)
    const answer = await QF.call('covers.draw', E.doc.id, brief).catch(() => null)
    if (!E.alive) return
    if (answer?.ok) await takeAdded(answer)
    else if (!answer?.cancelled) {
      E.artFailed = answer?.error || 'Try again.'
      QF.toast(answer?.error || NOT_DRAWN, 7000)
    }
    if (!E.alive) return
    setBusy('')
    if (answer?.ok && answer.seconds) tellTime(answer, answer.seconds)
  }

  async function newLettering(options?: NewLettering) {
    if (!hasTitle(E)) return
    await E.tools.newLettering(options)
    if (E.alive) E.paintActions()
  }

  const lacksLettering = () => E.alive && !E.doc.design && E.doc.title.trim() !== ''

  async function createBoth() {
    if (!E.aiKnown) await loadAi()
    if (E.busy || !E.alive || !hasTitle(E)) return
    // Artwork that is there was waited for, or is the person's own.
    if (E.ai.art && !E.doc.art) await newArtwork()
    // The writer may take minutes for its designs.
    const left = new Promise(resolve => E.left.addEventListener('abort', resolve))
    if (lacksLettering()) await Promise.race([newLettering({ quick: !E.ai.writer }), left])
    if (!E.alive) await letterApart(E.doc.id, () => isOpen(E.doc.id)).catch(() => {})
  }

  async function ownPicture(path?: string) {
    if (E.bringing) return
    E.bringing = true
    const { id } = E.doc
    E.setStatus('Opening the picture…')
    const asked = path ? QF.call('covers.dropArt', id, path) : QF.call('covers.pickArt', id)
    const answer = await asked.catch(() => refusal(WENT_WRONG))
    E.bringing = false
    if (!E.alive) return
    E.setStatus('')
    if (answer.ok) await takeAdded(answer)
    else if ('error' in answer && answer.error) QF.toast(answer.error)
    if (answer.ok && lacksLettering()) await newLettering({ quiet: true })
  }

  /** The end of a drawing that another editor of this cover began. */
  async function takeWatched(file: string) {
    E.watching = false
    // First, since fetching the project tells the main process that this page knows every artwork.
    if (file) E.save()
    const fresh = file ? await QF.call('covers.get', E.doc.id).catch(() => null) : null
    if (!E.alive) return
    setBusy('')
    if (!fresh?.ok) return
    E.doc.arts = fresh.doc.arts
    if (!E.doc.arts.some(art => art.file === file)) return
    await takeArt(file)
    if (lacksLettering()) return newLettering({ quick: !E.ai.writer })
    E.setStatus('The new artwork is ready. Earlier ones are under Versions.')
  }

  function heard(message: CoversEvent) {
    if (message.type !== 'progress' || message.id !== E.doc.id) return
    if (message.done) {
      if (E.watching) takeWatched(message.file)
      return
    }
    // Begun only now by an editor that was left while the AI thought of a picture.
    if (!E.busy) {
      E.watching = true
      setBusy('art')
    }
    if (E.busy === 'art') {
      E.progress = message.text || 'Drawing…'
      E.pct = Math.max(E.pct, message.pct)
      E.paintProgress()
    }
  }

  return { loadAi, setBusy, takeArt, newArtwork, newLettering, createBoth, ownPicture, heard }
}
