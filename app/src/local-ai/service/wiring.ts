// Turns what the downloader and the two engines report into log lines and the Local AI's own events.

import { useFirstModel } from './choosing.ts'
import { setCardAside } from './computer-check.ts'
import { log, type State } from './service-parts.ts'

/** A writer that is refused or stopped for memory also falls into 'error': that is no second problem. */
const AFTER_GUARD_MS = 3_000
const TAIL = { lines: 6, chars: 900 }
const BROKEN_CHARS = 120
const ENGINE_FAILED = 'The writing engine stopped with an error'

const SHORTAGES = {
  text: {
    'memory-refused': {
      line: 'Not enough free memory to start the writing model.',
      message: 'Not enough free memory to start the writer',
    },
    'memory-stop': {
      line: 'The writing model was stopped: the computer was running out of memory.',
      message: 'The writer was stopped: the computer ran low on memory',
    },
  },
  art: {
    'memory-refused': { line: 'Not enough free memory to draw.', message: 'Not enough free memory to draw' },
    'memory-stop': {
      line: 'Drawing was stopped: the computer was running out of memory.',
      message: 'Drawing was stopped: the computer ran low on memory',
    },
  },
}

interface Shortage {
  model: string
  kind: 'text' | 'art'
  refused?: true
  availableGB: number
  needGB?: number
  pressure?: string
}

function tellShortage(ai: State, report: Shortage) {
  const { model, availableGB, needGB, pressure } = report
  const kind = report.refused ? 'memory-refused' : 'memory-stop'
  const { line, message } = SHORTAGES[report.kind][kind]
  log(ai, 'warn', line, report)
  // Windows gives no reading of the pressure.
  const known = report.kind === 'art' || ai.machine.platform !== 'win32'
  ai.emit('problem', { kind, message, detail: { model, availableGB, needGB, ...(known && { pressure }) } })
}

function cardFailed(ai: State, work: 'writing' | 'drawing', report: { detail: string }) {
  log(ai, 'warn', `The graphics card failed while ${work}; using the processor for this session.`, report)
  setCardAside(ai, (report.detail || 'error').slice(0, BROKEN_CHARS))
}

function wireDownloads(ai: State) {
  ai.dl.on('progress', job => {
    const { id, state, error, file } = job
    if (state === 'error')
      ai.logger.log('error', 'download', `A model download stopped: ${error || 'unknown'}`, { model: id, file })
    ai.emit('progress', job)
  })
  ai.dl.on('installed', id => {
    log(ai, 'info', `Model ready: ${id}`)
    useFirstModel(ai, id)
    ai.emit('installed', id)
    ai.emit('change')
  })
}

function wireWriting(ai: State) {
  const { text } = ai
  text.on('state', status => {
    const { state, model, variant } = status
    if (state === 'error' && Date.now() - (ai.lastGuard?.at ?? 0) > AFTER_GUARD_MS) {
      // Scrubbed before it is cut: half a name or half a key is no longer recognised.
      const tail = text.log.slice(-TAIL.lines).map(ai.scrub).join(' | ').slice(0, TAIL.chars)
      log(ai, 'error', ENGINE_FAILED, { variant, tail })
      ai.emit('problem', { kind: 'engine', message: ENGINE_FAILED, detail: { variant, model, tail } })
    }
    ai.emit('engine', status)
  })
  text.on('fallback', report => {
    const instead = report.how === 'layers' ? 'part of it on the card' : 'the processor'
    log(ai, 'warn', `The graphics chip had no room for the writing model; using ${instead} instead.`, report)
  })
  text.on('guard', report => {
    ai.lastGuard = { availableGB: report.availableGB, at: Date.now() }
    tellShortage(ai, report)
  })
  text.on('gpu-failed', report => cardFailed(ai, 'writing', report))
}

function wireDrawing(ai: State) {
  const { art } = ai
  art.on('state', status => ai.emit('art-engine', status))
  art.on('fallback', report => {
    const instead = report.how === 'cpu' ? 'using the processor' : 'keeping the model in memory'
    log(ai, 'warn', `Drawing: ${instead} (${report.why}).`, report)
  })
  art.on('guard', report => tellShortage(ai, report))
  art.on('gpu-failed', report => cardFailed(ai, 'drawing', report))
}

export function wire(ai: State) {
  wireDownloads(ai)
  wireWriting(ai)
  wireDrawing(ai)
}
