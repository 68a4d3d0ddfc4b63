import { expect, test } from 'vitest'
import { clean } from '../../../main/publish/records/clean.ts'
import { priceNote } from './price-note.ts'

test.each([
  ['$14.99', {}, /^Details says .*16\.99/],
  ['14,99', {}, /^Details says .*16\.99/],
  ['$16.99', {}, /^$/],
  ['', {}, /^$/],
  ['£12.99', {}, /^$/],
  ['GBP 12.99', {}, /^$/],
  ['$14.99 / £12.99', {}, /^$/],
  ['$16.99', { binding: 'hardcover' }, /^Details says .*24/],
])('on the back stands “%s”, bound as %j', (typed, print, said) => {
  expect(priceNote(clean({ wrap: { price: typed }, price: { print: 16.99, hard: 24 }, print }, 'rtitle1'))).toMatch(
    said,
  )
})
