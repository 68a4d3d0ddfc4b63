// A book's details, settings and cover.

import { chmodSync, copyFileSync, readFileSync, rmSync } from 'node:fs'
import { extname, join } from 'node:path'
import { PersonError } from '../../../common/errors.ts'
import { pictureSize } from '../../../common/files/picture-size.ts'
import { isRecord, recordOf, stringOf } from '../../../common/values.ts'
import { isId } from '../../book/project/project-files.ts'
import { intoPlace } from '../../sound/files.ts'
import { REGISTERS } from '../../voice/delivery.ts'
import { between, type Check, checked, chosenFile, oneOf, orNone, textsOf, textUpTo, yesOrNo } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { BookRecord, Settings } from '../types.ts'
import { PACES } from '../voices/pace.ts'
import { isPlace } from './place.ts'
import { inBook } from './views.ts'

const text = textUpTo(4000)
export const voiceId = orNone(textUpTo(200))

const credits: Check<BookRecord['credits']> = value =>
  isRecord(value) ? { open: value.open !== false, close: value.close !== false } : undefined

const sample: Check<BookRecord['sample']> = orNone(value => {
  const { cid, lineId, text: words } = recordOf(value)
  return isId(cid) && isId(lineId) ? { cid, lineId, text: text(words) ?? '' } : undefined
})

const DETAILS = {
  title: text,
  author: text,
  narratorCredit: text,
  description: text,
  year: text,
  series: text,
  seriesNumber: text,
  credits,
  sample,
  listen: (value: unknown) => (isRecord(value) ? value : undefined),
}

const SETTINGS = {
  engine: orNone(textUpTo(60)),
  mode: oneOf(['single', 'cast']),
  speed: between(0.5, 2),
  pace: oneOf(PACES),
  autoDial: yesOrNo,
  shapePhrases: yesOrNo,
  replyContext: yesOrNo,
  naturalPauses: yesOrNo,
  flow: yesOrNo,
  loudness: between(-40, -6),
  autoFix: yesOrNo,
  sayChapterTitles: yesOrNo,
  lang: (value: unknown) => (/^[a-z]{2,3}(?:-[a-z\d]{2,8})*$/i.test(stringOf(value)) ? stringOf(value) : undefined),
  sampleWpm: between(0, 400),
  starterSet: between(1, 99),
  toneRead: orNone(oneOf(REGISTERS)),
} satisfies { [Name in Exclude<keyof Settings, 'voices' | 'pauses'>]: Check<Settings[Name]> }

export const ROLE_VOICES = {
  narrator: voiceId,
  male: voiceId,
  female: voiceId,
  neutral: voiceId,
  child: voiceId,
  elder: voiceId,
}

const VOICES = { ...ROLE_VOICES, extras: (value: unknown) => (Array.isArray(value) ? textsOf(value) : undefined) }

/** Each pause, held to `most` seconds. */
export function pausesIn(given: unknown, most: number) {
  const pause = between(0, most)
  const checks = {
    line: pause,
    paragraph: pause,
    scene: pause,
    chapterTitle: pause,
    chapterEnd: pause,
    commaMax: pause,
  }
  return checked(given, checks)
}

/** Settings with what a patch gives of them. */
export function patched(settings: Settings, patch: unknown): Settings {
  const { voices, pauses } = recordOf(patch)
  return {
    ...settings,
    ...checked(patch, SETTINGS),
    voices: { ...settings.voices, ...checked(voices, VOICES) },
    pauses: { ...settings.pauses, ...pausesIn(pauses, 30) },
  }
}

/** The settings that decide how a line sounds. */
const SOUND = ['engine', 'voices', 'mode', 'speed', 'lang', 'toneRead']

export const update = (studio: StudioCore, pid: unknown, patch: unknown) =>
  inBook(studio, pid, async book => {
    const { data } = book
    const given = recordOf(recordOf(patch).settings)
    const { engine: before, voices } = data.settings
    const { updated } = data
    const isCopied = data.library?.savedUpdated === updated
    Object.assign(data, checked(patch, DETAILS))
    Object.assign(data.settings, patched(data.settings, given))
    // The book may be recorded in them.
    if (before && before !== data.settings.engine) data.voicesWith = { ...data.voicesWith, [before]: voices }
    // Named is enough: a second try after a full disk changes no setting, and still has the lines to do.
    if (!SOUND.some(key => key in given)) book.save()
    else await book.saveSound('mode' in given ? chapter => book.relineChapter(chapter) : undefined)
    if (isCopied && isPlace(patch)) {
      // A mark of an older version tells by `savedUpdated` alone which copy the account has.
      data.library = { line: [updated], ...data.library, savedUpdated: data.updated }
      book.saveQuietly()
    }
    const { engine } = data.settings
    // The voices for new books were the last engine's.
    if (given.engine && engine && engine !== studio.prefs.get('engine')) studio.prefs.set({ engine, defaultVoices: {} })
  })

const COVERS = new Map([
  ['.jpg', 'cover.jpg'],
  ['.jpeg', 'cover.jpg'],
  ['.png', 'cover.png'],
])

const noPicture = () => new PersonError('Use a JPEG or PNG picture for the cover.')

export const setCover = (studio: StudioCore, pid: unknown, file: unknown) =>
  inBook(studio, pid, book => {
    const name = COVERS.get(extname(stringOf(file)).toLowerCase())
    if (!name) throw noPicture()
    const part = join(book.dir, `${name}.part`)
    try {
      copyFileSync(chosenFile(file), part)
      // The copy of a picture that may only be read could be neither flushed nor replaced.
      chmodSync(part, 0o644)
      // A file that only bears the name would cost the book the cover it has.
      if (!pictureSize(readFileSync(part))) throw noPicture()
      intoPlace(part, join(book.dir, name))
    } finally {
      rmSync(part, { force: true })
    }
    book.data.cover = name
    book.save()
  })
