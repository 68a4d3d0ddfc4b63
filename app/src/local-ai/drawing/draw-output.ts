export type DrawStage = 'loading' | 'sampling' | 'decoding'

/** Told when the engine has come further. */
export type StepReport = (stage: DrawStage, completed: number, total: number) => void

const LOG_LINES = 120
const LOG_CHARS = 400
/** An unfinished line as long as this will never be a progress bar. */
const MAX_LINE = 4_000

const COLOUR = /\x1b\[[\d;]*[A-Za-z]/g
const BAR = /\|\s*(\d+)\s*\/\s*(\d+)\s*-\s*\d+(?:\.\d+)?\s*(?:s\/it|it\/s)/
/** Counts the model's tensors, by the bytes read in a second. What the engine says next may follow on its line. */
const LOADING_BAR = /\|[^|]{0,200}\|\s*\d+\s*\/\s*\d+\s*-\s*[\d.]+\s*[KMGT]?i?B\/s/i

/**
 * Follows one run of the drawing engine by what it writes: progress goes to `report`, everything else to `log`.
 * Gives a function that makes a reader for each of the two outputs.
 */
export function followOutput(steps: number, log: string[], report: StepReport) {
  /** Steps done; -1 before the first sampling bar. */
  let reached = -1

  function bar(line: string) {
    const [found, done, total] = BAR.exec(line) ?? []
    // Older builds show the same bar while the model's tensors load.
    if (found && Number(total) === steps && Number(done) !== reached) {
      reached = Number(done)
      report(reached >= steps ? 'decoding' : 'sampling', reached, steps)
    }
    return found !== undefined
  }

  function take(raw: string) {
    const line = raw.replace(COLOUR, '').replace(LOADING_BAR, '').trim()
    if (!line || bar(line)) return
    log.push(line.slice(0, LOG_CHARS))
    log.splice(0, log.length - LOG_LINES)
    if (reached < 0 && /\bsampling\b/i.test(line)) report('sampling', 0, steps)
    if (reached >= 0 && /decod/i.test(line)) report('decoding', steps, steps)
  }

  return () => {
    let rest = ''
    return {
      read(piece: string) {
        const lines = (rest + piece).split(/[\r\n]/)
        rest = lines.pop() ?? ''
        for (const line of lines) take(line)
        // A bar's line only ends when the next one begins, which on a slow computer is a minute later.
        if (rest.length <= MAX_LINE) bar(rest.replace(COLOUR, ''))
        else this.end()
      },
      end() {
        take(rest)
        rest = ''
      },
    }
  }
}

const NO_ROOM =
  /out of memory|unable to allocate|failed to allocate|ErrorOutOfDeviceMemory|insufficient memory|failed during weight preparation/i

/** Whether the graphics chip had no room for the model. */
export function hadNoRoom(log: readonly string[]) {
  const text = log.join(' ')
  const alloc = text.search(/alloc/i)
  return NO_ROOM.test(text) || (alloc >= 0 && /fail/i.test(text.slice(alloc + 'alloc'.length)))
}

/** Whether the chip ran out of memory while decoding: the engine then ends well, with a blank picture. */
export const cameOutBlank = (log: readonly string[]) =>
  /Insufficient Memory|kIOGPUCommandBufferCallbackErrorOutOfMemory/i.test(log.join(' '))

/** Whether the engine could not read a model file. */
export const isDamaged = (said: string) =>
  /read tensor data failed|load tensors from model loader failed|get sd version from file failed|init model loader from file failed|invalid safetensors|model metadata validation failed|bad (?:magic|header)/i.test(
    said,
  )
