// The two marketing files that the desk's page can't make: the audiobook's opening as a clip, and as a video.

import { readFile } from 'node:fs/promises'
import { PersonError, stackOf } from '../../../common/errors.ts'
import { pictureSize } from '../../../common/files/picture-size.ts'
import { asBytes, asNumber } from '../../../common/given.ts'
import type { BookRecord } from '../../../common/records/book-record.ts'
import { type Cancelled, type Refusal, refusal } from '../../../common/result.ts'
import { clamp, recordOf, stringOf } from '../../../common/values.ts'
import type { Context } from '../../context.ts'
import type { Saved } from '../manuscript/manuscript.ts'
import type { SavedFile } from '../manuscript/types.ts'
import { idInKey, publishGuard } from '../title.ts'
import { audiogram } from './audiogram.ts'

export interface ClipOptions {
  /** 20 to 120; 45. */
  secs?: number
}

export interface AudiogramOptions extends ClipOptions {
  /** PNG or JPEG, 1080 × 1080, or 1080 × 1920 when `tall`. */
  picture: Uint8Array
  tall?: boolean
}

/** `chapter` is the title of the one it was cut from. */
export type SavedAudiogram = SavedFile & { secs: number; chapter: string }

declare module '../../context.ts' {
  interface Api {
    /** The code 'nothing' says that nothing is recorded yet. */
    'pub.audioClip': (id: string, options?: ClipOptions) => Saved
    'pub.audiogram': (id: string, options: AudiogramOptions) => SavedAudiogram | Cancelled | Refusal
  }
}

const NOT_RECORDED = 'Nothing of the audiobook is recorded yet. Record its first chapter, then come back.'
const LEAST_PICTURE = 1000

function audiobookOf({ parts }: BookRecord) {
  if (!parts.audio) throw new PersonError('This title has no audiobook yet.')
  return idInKey(parts.audio)
}

const nameOf = ({ title }: BookRecord, what: string) => `${title || 'Audiobook'} (${what})`

export function kit(ctx: Context) {
  const { ofTitle } = publishGuard(ctx)
  let cutting: Promise<unknown> = Promise.resolve()

  /** The guard keeps quiet about a failure that has a sentence, and what the converter said is in none. */
  function logged(error: unknown): never {
    const detail = stringOf(recordOf(error).detail)
    if (error instanceof PersonError) ctx.logger.log('error', 'publish', stackOf(error), detail || undefined)
    throw error
  }

  /** One after another: each cut is written over the audiobook's one sample file. */
  async function sampleOf(project: string, secs: unknown) {
    const cut = cutting.then(async () => {
      const sample = await ctx.audio.shareSample(project, clamp(asNumber(secs) || 45, 20, 120))
      return sample && { ...sample, sound: await readFile(sample.file) }
    })
    cutting = cut.catch(() => {})
    const sample = await cut.catch(logged)
    if (!sample) throw new PersonError(NOT_RECORDED, { code: 'nothing' })
    return sample
  }

  const isPicture = async (bytes: Uint8Array) => !!pictureSize(bytes) && !!(await ctx.desktop.pictures.open(bytes))

  async function saveAudiogram(record: BookRecord, asked: Record<string, unknown>) {
    const project = audiobookOf(record)
    const picture = asBytes(asked.picture)
    // The converter would wait for ever for the first frame of a looped picture that it can't read.
    if (!picture || picture.length < LEAST_PICTURE || !(await isPicture(picture)))
      return refusal('The picture couldn’t be drawn. Try again.')
    const { sound, secs, chapter } = await sampleOf(project, asked.secs)
    const tall = !!asked.tall
    const log = (message: string) => ctx.logger.log('info', 'publish', message)
    const video = await audiogram({ picture, sound, secs, tall }, log).catch(logged)
    const saved = await ctx.manuscript.saveAs(nameOf(record, `audiobook clip${tall ? ', tall' : ''}`), 'mp4', video)
    return saved.ok ? { ...saved, secs, chapter } : saved
  }

  Object.assign(ctx.api, {
    'pub.audioClip': ofTitle(async (record, asked) => {
      const { sound } = await sampleOf(audiobookOf(record), recordOf(asked).secs)
      return ctx.manuscript.saveAs(nameOf(record, 'sample'), 'm4a', sound)
    }),

    'pub.audiogram': ofTitle((record, asked) => saveAudiogram(record, recordOf(asked))),
  } satisfies Context['api'])
}
