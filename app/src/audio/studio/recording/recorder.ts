// The studio's one recorder: what it is given, and what follows from its news.

import { accessSync, constants } from 'node:fs'
import { basename, join } from 'node:path'
import { messageOf } from '../../../common/errors.ts'
import { tempo } from '../../render/export/index.ts'
import { Recorder, type RecordingJob } from '../../render/record/recorder.ts'
import type { StudioCore } from '../core.ts'
import { openBook } from '../projects/shelf.ts'
import { summary } from '../projects/views.ts'
import { chapterRecorded, reviewHolds } from '../review/states.ts'
import { hardwareInfo } from '../voices/computer.ts'
import { bookDials } from '../voices/dial.ts'
import { notePace } from './estimates.ts'
import { labelOf } from './jobs.ts'

/** Nothing here may fail: the recorder would never start its next job. */
function afterJob(studio: StudioCore, job: RecordingJob) {
  for (const step of [chapterRecorded, notePace]) {
    try {
      step(studio, job)
    } catch (error) {
      studio.logger.log('warn', 'recorder', `After a recording: ${messageOf(error)}`)
    }
  }
  // Keeps the progress on the Library's card current.
  summary(studio, job.pid).catch(() => {})
}

function canWrite(file: string) {
  try {
    accessSync(file, constants.W_OK)
    return true
  } catch {
    return false
  }
}

export function makeRecorder(studio: StudioCore) {
  const recorder = new Recorder({
    engine: {
      request: async (command, onEvent) => studio.engine().request(command, onEvent),
      cancel: command => studio.options.getEngine()?.cancel(command),
    },
    voices: studio.voices,
    openProject: pid => openBook(studio, pid),
    hardware: () => hardwareInfo(studio),
    logger: studio.logger,
    stateFile: join(studio.paths.userData, 'queue.json'),
    ffmpeg: { tempo },
    services: studio.services,
    checkAvailable: () => studio.canCheck(),
    labelOf(job) {
      try {
        return labelOf(openBook(studio, job.pid), job)
      } catch {
        return job.label ?? ''
      }
    },
    held: job => reviewHolds(studio, job),
    canKeep: pid => canWrite(join(studio.paths.projects, pid, 'project.json')),
    dials: ({ dir }) => bookDials(studio, openBook(studio, basename(dir))),
  })
  recorder.on('job', news => {
    // First, so that the page hears of a chapter to check before it hears that the job is done.
    // A sentence that the voice has no sound for holds up nothing that follows from the chapter's recording.
    if ('pid' in news.job && (news.state === 'done' || (news.state === 'failed' && news.job.unsaid)))
      afterJob(studio, news.job)
    studio.emit('record', { type: 'job', ...news })
  })
  recorder.on('progress', news => studio.emit('record', { type: 'progress', ...news }))
  recorder.on('paused', paused => studio.emit('record', { type: 'paused', paused }))
  recorder.on('idle', news => studio.emit('record', { type: 'idle', ...news }))
  recorder.on('tight', news => studio.emit('record', { type: 'tight', ...news }))
  recorder.on('error', news => studio.emit('record', { type: 'error', ...news }))
  recorder.on('line', news => studio.emit('line', news))
  return recorder
}
