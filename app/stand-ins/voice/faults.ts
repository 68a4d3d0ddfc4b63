import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Something that goes wrong with a piece, as often as told (once by default). */
export interface Fault {
  does:
    | 'misread' // hears `as` for `text`
    | 'stall' // goes quiet in the middle for 4 s
    | 'wait' // takes `ms` longer
    | 'tight' // tells that the card is nearly full
    | 'memory' // runs out of memory and says so
    | 'die' // ends the server, with `says` on its error stream
    | 'fail' // fails with the sentence in `says`
    | 'offline' // has no connection
    | 'refused' // is refused by Microsoft, as older clients were in December 2025, January and October 2026
    | 'silence' // has no sound for it
    | 'rubbish' // writes lines that mean nothing, and no sound
  /** Only for a piece that holds this. */
  text?: string
  as?: string
  says?: string
  ms?: number
  times?: number
}

export interface Steering {
  /** Tones in place of words: far quicker. */
  tones?: boolean
  faults?: Fault[]
}

const fileIn = (models: string) => join(models, 'stand-in.json')

export const steer = (models: string, steering: Steering) => writeFileSync(fileIn(models), JSON.stringify(steering))

export function steering(models: string): Steering {
  return existsSync(fileIn(models)) ? (JSON.parse(readFileSync(fileIn(models), 'utf8')) as Steering) : {}
}

/** The faults that a piece meets now, one of each kind. They are used up, also by a server that dies of one. */
export function faultsFor(models: string, text: string) {
  const all = steering(models)
  const { faults = [] } = all
  const able = faults.filter(fault => (fault.times ?? 1) > 0 && text.includes(fault.text ?? ''))
  const met = able.filter((fault, n) => able.findIndex(({ does }) => does === fault.does) === n)
  if (!met.length) return []
  steer(models, {
    ...all,
    faults: faults.map(fault => (met.includes(fault) ? { ...fault, times: (fault.times ?? 1) - 1 } : fault)),
  })
  return met
}
