import { expect, test } from 'vitest'
import { titleInWord, titlePageNames } from './title-page.ts'

const named = (text: string) => {
  const { title, author } = titlePageNames([{ title: 'Title page', text, aside: true }])
  return `${title}|${author}`
}

test.each([
  ['THE SALT ROAD\n\nSecond edition, revised\n\nby\n\nMara Ellison\n\n© 2026', 'THE SALT ROAD|Mara Ellison'],
  ['**The Salt Road 🌊: A Novel**\n\nby Mara Ellison\n\nfor Ruth', 'The Salt Road 🌊: A Novel|Mara Ellison'],
  ['Mara Ellison\n12 Mill Lane\n80,000 words\n\nThe Salt Road\n\nby Mara Ellison', 'The Salt Road|Mara Ellison'],
  [
    'Jane Real\n12 Mill Lane\n0151 555 0199\n\nTHE SALT ROAD\n\nby\n\nMara van der Ellison',
    'THE SALT ROAD|Mara van der Ellison',
  ],
  ['SUMMER OF 1969\n\nA Memoir\n\nby Mara Ellison', 'SUMMER OF 1969|Mara Ellison'],
  ['Words of Salt\n\nA Novel\n\nby Mara Ellison', 'Words of Salt|Mara Ellison'],
  ['The Salt Road\n\nBy Land and by Sea\n\nMara Ellison', '|'],
  ['The Salt Road\n\nMara Ellison\n\nThe sea gives nothing back.\nby Emily Grant', '|'],
  ['Die Salzstraße\n\nvon Mara Ellison\n', 'Die Salzstraße|Mara Ellison'],
  ['For my mother', '|'],
  ['For my mother\n\nBy the same author\n\nThe Ferry', '|'],
  ['Chapter 1\n\nby Mara Ellison', '|'],
])('the names on the title page %j', (text, names) => expect(named(text)).toBe(names))

test('a chapter names no book', () =>
  expect(titlePageNames([{ title: 'Opening', text: 'The Salt Road\n\nby Mara' }])).toEqual({ title: '', author: '' }))

test('Word’s own style for a title tells it, unless the chapters are set in it', () => {
  const styles = '<w:style w:type="paragraph" w:styleId="Titel"><w:name w:val="Title"/></w:style>'
  const title = (words: string) =>
    `<w:p><w:pPr><w:pStyle w:val="Titel"/></w:pPr><w:r><w:t>${words}</w:t></w:r><w:r><w:br/><w:t>Road</w:t></w:r></w:p>`
  expect(titleInWord(title('The Salt &amp; the'), styles)).toBe('The Salt & the Road')
  expect(titleInWord(title('The Ferry') + title('The Salt'), styles)).toBe('')
  expect(titleInWord(title('The Ferry'), '')).toBe('')
})
