import { describe, expect, test } from 'vitest'
import type { Finding } from './finding.ts'
import { wordSig } from './same-chapters.ts'
import { findingsNow, keepIds, sameFindings } from './same-findings.ts'

const FERRY = 'He stood at the the rail with his hands in his sleeves, and let the fog decide.'
const SALT = 'Morning found the the boat in the middle of the estuary, and nobody had slept.'
const TIDE = 'The customs man counted forty, wrote forty, and said “No no.” to the rest of it.'

const chapters = (...texts: string[]) => texts.map(text => ({ text, hash: text, sig: wordSig(text) }))
const chapter = (...lines: string[]) => lines.join('\n\n')

/** On the `n`th place of the quote in the book, as a scan makes it. */
function finding(texts: string[], quote: string, n = 0, more: Partial<Finding> = {}): Finding {
  const spots = texts.flatMap((text, chapter) =>
    Array.from(text.matchAll(new RegExp(quote, 'g')), ({ index: at }) => ({ chapter, at })),
  )
  const { chapter, at } = spots[n]
  const text = texts[chapter]
  const [from, to] = [text.lastIndexOf('\n', at) + 1, text.indexOf('\n', at)]
  const before = text.slice(Math.max(from, at - 46), at)
  const after = text.slice(at + quote.length, Math.min(to < 0 ? text.length : to, at + quote.length + 46))
  const ctx = { before: `…${before}`, hit: quote, after: `${after}…` }
  return { id: `${quote} ${n}`, kind: 'double-word', group: '', chapter, at, quote, fix: 'the', why: '', ctx, ...more }
}

describe('the place of a finding in the book as it is now', () => {
  const was = [chapter(FERRY, TIDE), SALT]
  test.each<[string, string[], (string | null)[]]>([
    ['a chapter before it, and words before it', ['New.', chapter('So.', FERRY, TIDE), SALT], [FERRY, SALT]],
    ['its chapter was cut in two', [TIDE, FERRY, SALT], [FERRY, SALT]],
    [
      'the words on one side are others now',
      [chapter(FERRY.replace('stood at', 'leaned on'), TIDE), SALT],
      ['leaned on', SALT],
    ],
    ['words beside it are in italics now', [chapter(FERRY.replace('rail', '*rail*'), TIDE), SALT], ['*rail*', SALT]],
    ['it was mended by hand', [chapter(FERRY.replace('the the', 'the'), TIDE), SALT], [null, SALT]],
    ['another slip in its place', [chapter('“The the door!” Nell said.', TIDE), SALT], [null, SALT]],
    ['it is part of another word now', [chapter(FERRY.replace('the the', 'the them'), TIDE), SALT], [null, SALT]],
  ])('%s', (_, now, expected) => {
    const places = findingsNow(
      [finding(was, 'the the'), finding(was, 'the the', 1)],
      chapters(...was),
      chapters(...now),
    )
    const lines = places.map(
      place =>
        place &&
        now[place.chapter]
          .slice(0, place.at + 90)
          .split('\n')
          .findLast(line => line.includes('the the')),
    )
    expect(lines).toEqual(expected.map(words => (words === null ? undefined : expect.stringContaining(words))))
  })

  test('two that read the same keep their order, and none is taken twice', () => {
    const [line, more] = ['It was the the end.', 'Nobody spoke.']
    const [old, now] = [chapter(line, more, line), chapter('Later.', line, more, line)]
    const both = [0, 1].map(n => finding([old], 'the the', n))
    const places = findingsNow(both, chapters(old), chapters(now)).map(place => place?.at)
    expect(places).toEqual([now.indexOf('the the'), now.lastIndexOf('the the')])
  })
})

describe('a yes to one of two sentences that read alike never becomes a yes to the other', () => {
  const [refrain, verse, other] = ['And it was the the end.', 'Nobody spoke, and the tide went on turning.', SALT]
  const songs: [string, string[], string[], (string | null)[]][] = [
    [
      'words before both are gone',
      [chapter(other, verse, refrain, 'So.', refrain)],
      [chapter(refrain, 'So.', refrain)],
      ['first', 'last'],
    ],
    [
      'the first was mended by hand',
      [chapter(refrain, verse, refrain)],
      [chapter(refrain.replace('the the', 'the'), verse, refrain)],
      [null, 'first'],
    ],
    [
      'the other is only alike',
      [chapter('He rowed to the the shore.', verse, 'She rowed to the the shore.')],
      [chapter('He rowed to the shore.', verse, 'She rowed to the the shore.')],
      [null, 'first'],
    ],
    [
      'their chapter was cut in two',
      [chapter(other, refrain, verse, FERRY, refrain)],
      [chapter(other, refrain), chapter(verse, FERRY, refrain)],
      ['first', 'last'],
    ],
    [
      'their chapters were joined',
      [chapter(other, refrain), chapter(verse, FERRY, refrain)],
      [chapter(other, refrain, verse, FERRY, refrain)],
      ['first', 'last'],
    ],
    [
      'one more was written',
      [chapter(refrain, verse, refrain)],
      [chapter(refrain, refrain, verse, refrain)],
      [null, 'last'],
    ],
  ]
  test.each(songs)('%s', (_, was, now, expected) => {
    const spots = now.flatMap((text, chapter) =>
      Array.from(text.matchAll(/the the(?= (?:end|shore))/g), ({ index: at }) => ({ chapter, at })),
    )
    const all =
      was
        .join()
        .match(/the the/g)
        ?.map((_, n) => finding(was, 'the the', n)) ?? []
    const both = all.filter(({ ctx }) => /^ (?:end|shore)/.test(ctx?.after ?? ''))
    const verdicts = new Map(both.map((one, n) => [one, ['yes', 'no'][n]]))
    const places = findingsNow(both, chapters(...was), chapters(...now), undefined, one => verdicts.get(one))
    const place = { first: spots[0], last: spots.at(-1) }
    expect(places).toEqual(expected.map(which => (which ? place[which as keyof typeof place] : undefined)))
  })
})

test('a short sentence in Japanese says enough to be known again', () => {
  const [was, now] = [
    chapter('言ったとうりだ。', '雨が降っていた。'),
    chapter('朝になった。', '雨が降っていた。', '彼は言ったとうりだ。'),
  ]
  const [place] = findingsNow([finding([was], 'とうり')], chapters(was), chapters(now), [0])
  expect(place?.at).toBe(now.indexOf('とうり'))
})

test('a finding of a new scan has the id that it had, and no other has it', () => {
  const [was, now] = [
    [FERRY, SALT],
    ['It was the the work of a child.', FERRY, SALT],
  ]
  const old = [finding(was, 'the the'), finding(was, 'the the', 1), finding(was, 'nobody', 0, { kind: 'worn', at: 60 })]
  const found = [0, 1, 2].map(n => finding(now, 'the the', n))
  const worn = finding(now, 'fog', 0, { kind: 'worn', quote: 'Nobody', id: 'the the 0' })
  const pairs = sameFindings(old, findingsNow(old, chapters(...was), chapters(...now)), [...found, worn])
  keepIds(pairs, [...found, worn])
  expect([...found, worn].map(({ id }) => id)).toEqual(['the the 0~1', 'the the 0', 'the the 1', 'nobody 0'])
})
