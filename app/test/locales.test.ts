import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'

/** What the suite writes on a computer set to another language, which Node reads at its start. */
const WRITES = `
  import { splitChapters } from './src/audio/book/cleanup/index.ts'
  import { localeIn } from './src/common/language/dates-and-prices.ts'
  const book = (names, text) => names.map(name => name + '\\n\\n' + text.repeat(9)).join('\\n\\n')
  const titles = text => splitChapters(text).map(({ title }) => title)
  const day = language => new Date(2027, 2, 14).toLocaleDateString(localeIn(language), { dateStyle: 'long' })
  console.log(JSON.stringify({
    days: [day('en'), day('en-GB')],
    turkish: titles(book(['BÖLÜM II: KIŞ MASALI', 'BÖLÜM III: IŞIK'], 'Gemi çok geç geldi, ama kadın için bir yer vardı ve bu da ne güzel bir şeydi.\\n\\n')),
    english: titles(book(['CHAPTER II: THE ISLE', 'CHAPTER III: THE KING’S RIDE'], 'The ship was late, but there was a place for the woman, and she was glad of it.\\n\\n')),
  }))`

test.each([
  ['en_US', 'March 14, 2027'],
  ['en_GB', '14 March 2027'],
  ['tr_TR', 'March 14, 2027'],
  ['ar_EG', 'March 14, 2027'],
])(
  'on a computer set to %s a book and what is said of it stay in their own language',
  (locale, day) => {
    const written = execFileSync(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', WRITES], {
      cwd: join(import.meta.dirname, '..'),
      env: { ...process.env, LC_ALL: `${locale}.UTF-8` },
      encoding: 'utf8',
    })
    expect(JSON.parse(written)).toEqual({
      days: [day, '14 March 2027'],
      turkish: ['Bölüm II: Kış Masalı', 'Bölüm III: Işık'],
      english: ['Chapter II: The Isle', 'Chapter III: The King’s Ride'],
    })
  },
  60_000,
)
