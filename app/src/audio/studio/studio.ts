import { fullDisk, isDiskFull } from '../sound/failure.ts'
import type { StudioCalls } from './calls.ts'
import * as castDesign from './cast/design.ts'
import * as castEdits from './cast/edits.ts'
import * as words from './cast/pronunciations.ts'
import * as scan from './cast/scan.ts'
import * as castVoices from './cast/voices.ts'
import { StudioCore } from './core.ts'
import * as credits from './export/credits.ts'
import * as exporter from './export/export.ts'
import { clearWhenIdle } from './export/joined-copies.ts'
import { clearKilled } from './export/killed.ts'
import * as render from './export/render.ts'
import type { StudioOptions } from './options.ts'
import * as details from './projects/details.ts'
import * as edits from './projects/edits.ts'
import * as imports from './projects/import.ts'
import * as newChapters from './projects/new-chapters.ts'
import * as prepare from './projects/prepare.ts'
import * as reading from './projects/reading.ts'
import * as shelf from './projects/shelf.ts'
import * as snapshots from './projects/snapshots.ts'
import * as translation from './projects/translate.ts'
import * as views from './projects/views.ts'
import { holdsCard } from './recording/card.ts'
import * as estimates from './recording/estimates.ts'
import * as jobs from './recording/jobs.ts'
import * as queue from './recording/queue.ts'
import { makeRecorder } from './recording/recorder.ts'
import * as fixes from './review/fix-lines.ts'
import * as flags from './review/flags.ts'
import * as note from './review/note.ts'
import { addLessons, reviewOf } from './review/record.ts'
import * as review from './review/states.ts'
import * as takes from './review/takes.ts'
import * as computer from './voices/computer.ts'
import { defaultVoiceFor } from './voices/defaults.ts'
import * as dial from './voices/dial.ts'
import * as engines from './voices/engines.ts'
import * as ownVoices from './voices/own-voices.ts'
import * as preview from './voices/preview.ts'
import * as samples from './voices/samples.ts'
import * as speak from './voices/speak.ts'

const CLEAR_AFTER_MS = 60_000

/** Any call may write, and so meet a full disk. */
function told(error: unknown): never {
  if (!isDiskFull(error)) throw error
  throw fullDisk(error)
}

/**
 * Everything the audiobook studio does, without a window; one for a run. What it is given: options.ts. What the host
 * sets and reads: core.ts. What each call takes and answers: calls.ts.
 */
export class Studio extends StudioCore implements StudioCalls {
  /** It has read the queue of the last run; `kick()` carries on with it. */
  readonly recorder = makeRecorder(this)

  constructor(options: StudioOptions) {
    super(options)
    shelf.removeUnfinished(this)
    void clearKilled(this)
    // Once the start's own reading is over.
    clearWhenIdle(this.paths.cache, () => !!(this.recorder.running || this.exporting), CLEAR_AFTER_MS)
  }

  private call<Args extends unknown[], Answer>(work: (studio: StudioCore, ...args: Args) => Answer) {
    return (...args: Args) => {
      try {
        const answer = work(this, ...args)
        return (answer instanceof Promise ? answer.catch(told) : answer) as Answer
      } catch (error) {
        return told(error)
      }
    }
  }

  /** For the quit: stops every long job but the recording, and names what it stopped. */
  stopAll() {
    const scans = [...this.scanCtl.keys()].filter(pid => this.castStop(pid))
    const stopped = [
      this.cancelExport() && 'export',
      translation.endTranslate(this) && 'translation',
      this.stopCastVoices() && 'voice design',
    ]
    return [...scans.map(() => 'cast check'), ...stopped.flatMap(name => name || [])]
  }

  // Books and their text
  readonly list = this.call(shelf.list)
  /** The one live object of a book; its `saveQuietly` writes bookkeeping that is no change. */
  readonly project = this.call(shelf.openBook)
  readonly projectDir = this.call(shelf.projectDir)
  /** Closes a book and ends all work on it, then runs `moveAway` while nobody can open it again. */
  readonly forget = this.call(shelf.forget)
  readonly summary = this.call(views.summary)
  readonly chapter = this.call(views.chapter)
  readonly update = this.call(details.update)
  readonly setCover = this.call(details.setCover)
  readonly editLine = this.call(edits.editLine)
  readonly editParagraph = this.call(edits.editParagraph)
  readonly renameChapter = this.call(edits.renameChapter)
  readonly moveChapter = this.call(edits.moveChapter)
  readonly removeChapter = this.call(edits.removeChapter)
  readonly addChapter = this.call(edits.addChapter)
  readonly toggleScene = this.call(edits.toggleScene)
  readonly find = this.call(edits.find)
  readonly replaceAll = this.call(edits.replaceAll)
  readonly snapshot = this.call(snapshots.snapshot)
  readonly restore = this.call(snapshots.restore)

  // A book comes in
  readonly importDraft = this.call(imports.importDraft)
  readonly createFromDraft = this.call(imports.createFromDraft)
  readonly cleanDraft = this.call(prepare.cleanDraft)
  readonly draftChapterText = this.call(prepare.draftChapterText)
  readonly editDraft = this.call(prepare.editDraft)
  readonly dropDraft = this.call(prepare.dropDraft)
  readonly textBook = this.call(reading.textBook)
  readonly checkNewChapters = this.call(newChapters.checkNewChapters)
  readonly bookChanged = this.call(newChapters.bookChanged)
  readonly translate = this.call(translation.translate)
  readonly cancelTranslate = this.call(translation.cancelTranslate)
  readonly pauseTranslate = this.call(translation.pauseTranslate)

  // Voices
  readonly hardwareInfo = this.call(computer.hardwareInfo)
  readonly checkModel = this.call(computer.checkModel)
  readonly checkRepo = this.call(computer.checkRepo)
  readonly engines = this.call(engines.engines)
  readonly installEngine = this.call(engines.installEngine)
  readonly measure = this.call(engines.measure)
  readonly voiceDialFor = this.call(dial.voiceDialFor)
  readonly voiceList = this.call(speak.voiceList)
  readonly defaultVoiceFor = defaultVoiceFor
  readonly sample = this.call(samples.sample)
  readonly design = this.call(ownVoices.design)
  readonly saveVoice = this.call(ownVoices.saveVoice)
  readonly importVoice = this.call(ownVoices.importVoice)
  readonly previewDelivery = this.call(preview.previewDelivery)
  readonly audition = this.call(preview.audition)

  // The cast and the words
  readonly scanCast = this.call(scan.scanCast)
  readonly scanning = this.call(scan.scanning)
  readonly castPause = this.call(scan.castPause)
  readonly castStop = this.call(scan.castStop)
  readonly mainCast = this.call(castVoices.mainCast)
  readonly castVoices = this.call(castVoices.castVoices)
  readonly stopCastVoices = this.call(castDesign.stopCastVoices)
  readonly tellerVoice = this.call(castDesign.tellerVoice)
  readonly castUpdate = this.call(castEdits.castUpdate)
  readonly castAdd = this.call(castEdits.castAdd)
  readonly castMerge = this.call(castEdits.castMerge)
  readonly assignQuote = this.call(castEdits.assignQuote)
  readonly assignLine = this.call(castEdits.assignLine)
  readonly pronounceSet = this.call(words.pronounceSet)
  readonly pronounceSuggest = this.call(words.pronounceSuggest)
  readonly pronounceMisreads = this.call(words.pronounceMisreads)

  // Recording
  readonly record = this.call(jobs.record)
  /** For whoever else wants the graphics card. `recorder.speaking` and `recorder.goesOn` answer two other questions. */
  readonly holdsCard = this.call(holdsCard)
  readonly queue = this.call(queue.queue)
  readonly pause = this.call(queue.pause)
  readonly resume = this.call(queue.resume)
  readonly stop = this.call(queue.stop)
  readonly retry = this.call(queue.retry)
  readonly estimate = this.call(estimates.estimate)
  readonly estimates = this.call(estimates.estimates)

  // Takes, fixes and the chapter check
  readonly chooseTake = this.call(takes.chooseTake)
  readonly okayLine = this.call(takes.okayLine)
  readonly markLine = this.call(takes.markLine)
  readonly heardLines = this.call(takes.heardLines)
  readonly lineStyle = this.call(takes.lineStyle)
  readonly lineSay = this.call(takes.lineSay)
  readonly settleFlags = this.call(flags.settleFlags)
  readonly redoFlagged = this.call(flags.redoFlagged)
  readonly fixLines = this.call(fixes.fixLines)
  readonly reviewState = this.call(review.reviewState)
  readonly reviewMode = this.call(review.reviewMode)
  readonly reviewOk = this.call(review.reviewOk)
  readonly trustListenBack = this.call(review.trustListenBack)
  readonly reviewNote = this.call(note.reviewNote)
  readonly reviewOf = reviewOf
  readonly addLessons = addLessons

  // Joining and export
  readonly paceFactors = this.call(render.bookPace)
  readonly render = this.call(render.render)
  readonly narratorCredit = this.call(credits.narratorCredit)
  readonly exportBook = this.call(exporter.exportBook)
  readonly cancelExport = this.call(exporter.cancelExport)
}
