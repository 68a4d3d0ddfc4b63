// Books that once took over the language of a translation along with its voices, so that an English book ended with "Fin".
// They are English again, and nothing that they have recorded is to be recorded again.

import { messageOf } from '../../../common/errors.ts'
import { lineSpec } from '../../book/project/line-sound.ts'
import { readsEnglish } from '../../book/speech/reads-english.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from './book.ts'

const SAMPLE = 20_000

function openingOf(book: Book) {
  let text = ''
  for (const { id } of book.data.chapters) {
    text += `${book.chapter(id).paragraphs.join('\n')}\n`
    if (text.length > SAMPLE) break
  }
  return text
}

const isForeign = ({ data: { settings, source } }: Book) =>
  source?.kind !== 'translation' && !/^en/i.test(settings.lang || 'en')

/** All in one go: what came in between would find recorded lines out of date. */
function turnEnglish(book: Book) {
  const { data } = book
  const chapters = data.chapters.map(({ id }) => book.chapter(id))
  const lines = chapters.flatMap(({ lines, gone = [] }) => [...lines, ...gone])
  const said = lines.map(line => book.lineSpec(line).spoken)
  // What has left the text may have been recorded for one narrator, or for a full cast.
  const readings = (['single', 'cast'] as const).map(mode => ({ ...data, settings: { ...data.settings, mode } }))
  data.settings.lang = 'en'
  for (const [n, line] of lines.entries()) {
    const { spoken } = book.lineSpec(line)
    if (spoken === said[n]) continue
    for (const reading of readings) {
      const [before, now] = [said[n], spoken].map(words => lineSpec(reading, line, words).fp)
      for (const take of line.takes) if (take.fp === before) take.fp = now
    }
  }
  for (const chapter of chapters) book.refreshFingerprints(chapter)
}

/** The chapters first: a book that is cut off in between is found again. */
async function save(book: Book) {
  for await (const chapter of book.eachChapter()) book.saveChapter(chapter)
  book.save()
}

export function giveOwnLanguage({ logger }: StudioCore, book: Book) {
  if (!isForeign(book)) return
  const failed = (error: unknown) =>
    logger.log('warn', 'audio', `The language of ${book.id} was not put right: ${messageOf(error)}`)
  try {
    if (!readsEnglish(openingOf(book))) return
    turnEnglish(book)
    book.judged = book.judged.then(() => save(book)).catch(failed)
  } catch (error) {
    failed(error)
  }
}
