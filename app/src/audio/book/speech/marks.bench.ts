// Whether speech is found however a country prints it: the same English paragraphs, their speech between other marks, have to
// be cut in the same places.
//
//   npm run bench -- speech/marks FOLDER        with -v some that are not

import { count, isLong, showCounts } from '../../../../test/figures.ts'
import { novelsAsked, paragraphsOf } from '../../../../test/novels.ts'
import { quoteParts } from './segment.ts'

const MARKS: Record<string, [opens: string, closes: string]> = {
  German: ['„', '“'],
  'German, typed': ['„', '"'],
  'German, printed': ['»', '«'],
  'Polish, Hungarian, Romanian': ['„', '”'],
  French: ['«\u00a0', '\u00a0»'],
  'Italian, Russian, Greek': ['«', '»'],
  'Swedish and Finnish': ['”', '”'],
  'Finnish, printed': ['»', '»'],
  straight: ['"', '"'],
}

const paragraphs = (await novelsAsked())
  .filter(({ language }) => language === 'en')
  .flatMap(paragraphsOf)
  .map(text => text.replace(/"([^"]+)"/g, '“$1”'))
  .filter(text => /^(?:[^“”‘"«»„]*“[^“”‘"«»„]+”)+[^“”‘"«»„]*$/.test(text) && !/(?:^|\s)’/.test(text))

const cutsOf = (text: string) =>
  quoteParts(text)
    .map(part => `${(part.q ?? -1) >= 0 ? 'said' : 'told'} ${part.text.replace(/[^\p{L}\p{N}]/gu, '')}`)
    .filter(part => part.length > 5)
    .join('\n')

for (const [country, [opens, closes]] of Object.entries(MARKS)) {
  const printed = (text: string) => text.replaceAll('“', opens).replaceAll('”', closes)
  const wrong = paragraphs.filter(text => cutsOf(printed(text)) !== cutsOf(text))
  count([country], { paragraphs: paragraphs.length, 'cut otherwise': wrong.length })
  if (isLong) for (const text of wrong) console.log(`${country}: ${text}`)
}
showCounts()
