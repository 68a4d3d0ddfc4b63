import { expect, test } from 'vitest'
import { leftOutWarning } from './left-out.ts'

test('a manuscript’s desk is told of a list that is none of its chapters', () => {
  const chapters = ['The Quay', 'Salt'].map(title => ({ title, text: 'It rained.' }))
  const told = (text: string) =>
    leftOutWarning({
      ...{ title: 'The Ferry', author: '', chapters, warnings: [], source: { kind: 'paste', at: 0 } },
      leftOut: [{ title: 'Contents', text, before: 1 }],
    })
  expect(told('Contents\n\n1. The Quay 5\n2. Salt 19\nFigures 70')).toEqual([])
  expect(told('CONTENTS\n\none lamp\n\ntwo ropes')).toEqual([
    'Left out, as it reads like a title page or a list: “CONTENTS one lamp two ropes”. What belongs to the story needs a heading above it.',
  ])
})
