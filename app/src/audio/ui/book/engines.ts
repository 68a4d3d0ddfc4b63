import type { Book, Engines } from '../frame/page-state.ts'
import { A } from '../kit/lib.ts'
import { languageName, reads } from '../voices/reads.ts'

let reading: Promise<Engines | null> | null = null

/** The voice engines as they are now: whoever changes them empties the page's copy. Null when they can't be read. */
export async function enginesNow() {
  if (A.state.engines) return A.state.engines
  reading ??= A.call('voice.engines')
    .catch(() => null)
    .finally(() => (reading = null))
  A.state.engines = await reading
  return A.state.engines
}

/** One that doesn't would say the words as if they were English. */
export function readsBook({ data: { settings } }: Pick<Book, 'data'>, engineId: string | null) {
  const engine = A.state.engines?.local.find(({ id }) => id === engineId)
  return !engine || reads(engine, settings.lang)
}

export function otherLanguageWords({ data: { settings } }: Pick<Book, 'data'>) {
  const { name } = A.state.engines?.local.find(({ id }) => id === settings.engine) ?? { name: 'This engine' }
  return `${name} doesn’t read ${languageName(settings.lang ?? 'en') || 'the language of this book'}.`
}
