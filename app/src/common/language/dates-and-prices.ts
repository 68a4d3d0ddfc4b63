import { isEnglish } from './book-phrases.ts'

/**
 * The locale in which dates and prices stand in a text for readers: that of the text's language. The computer's own only
 * tells whether English is British or American, where the text's doesn't.
 */
export function localeIn(language = 'en') {
  if (language && language !== 'en') return language
  const { locale } = new Intl.DateTimeFormat().resolvedOptions()
  return isEnglish(locale) ? locale : 'en'
}
