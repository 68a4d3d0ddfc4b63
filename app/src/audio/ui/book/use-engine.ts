// Switches the open book to another voice engine, as Settings offers after a change.

import { A } from '../kit/lib.ts'
import { recordedOf } from './standing.ts'
import { switchWords } from './voices/cast-words.ts'
import { saveEngine } from './voices/settings.ts'

export async function useEngine(engine: string, name?: string) {
  const book = A.project.summary()
  if (!book || book.data.settings.engine === engine) return false
  const recorded = recordedOf(book.stats)
  const sure =
    !recorded ||
    (await A.confirm(
      `Switch this book to ${name || 'this engine'}?`,
      switchWords(book.data, engine, recorded),
      'Switch',
    ))
  if (!sure) return false
  const switched = await saveEngine(book, engine)
  if (!switched) return false
  A.toast(
    `“${switched.data.title}” now reads with ${name || 'the new engine'}. Choose its voices on the Voices step.`,
    'good',
    6000,
  )
  if (A.project.set(switched)) A.project.goTab('voices')
  return true
}
