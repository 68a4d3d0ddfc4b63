// Whether a voice engine reads the language that a book is written in.

import { UNKNOWN_LANGUAGE } from '../../../common/language/foreign.ts'
import type { EngineCard } from '../../studio/types.ts'
import { cannotRun } from './voice-words.ts'

/** Its English name, from its code; '' where nobody knows which it is. */
export const languageName = (code: string) =>
  code === UNKNOWN_LANGUAGE ? '' : (new Intl.DisplayNames('en', { type: 'language' }).of(code) ?? code)

export const reads = ({ languages }: Pick<EngineCard, 'languages'>, language = 'en') =>
  languages.includes('*') || languages.includes(language.slice(0, 2).toLowerCase())

/** The suggested engine, or the first one here that reads the book where that doesn't. */
export function suggestedFor(engines: readonly EngineCard[], recommended: string, language?: string) {
  const best = engines.find(({ id }) => id === recommended)
  if (!best || reads(best, language)) return recommended
  return engines.find(engine => !cannotRun(engine) && reads(engine, language))?.id ?? ''
}
