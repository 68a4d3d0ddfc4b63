import { expect, test } from 'vitest'
import { EDGE } from './library.ts'
import { MULTILINGUAL, speakIn, speaks } from './multilingual.ts'

test('a book in another language is read by no voice that speaks English only', () => {
  const english = { narrator: 'edge:en-GB-RyanNeural', male: 'edge:en-US-GuyNeural', female: null }
  expect(speakIn({ ...english }, 'en-GB')).toEqual(english)
  expect(speakIn({ ...english, elder: 'edge:de-DE-ConradNeural' }, 'de')).toEqual({
    ...{ narrator: MULTILINGUAL.narrator, male: MULTILINGUAL.male, female: null },
    elder: 'edge:de-DE-ConradNeural',
  })
  expect(speakIn({ narrator: 'azure:en-US-GuyNeural', female: 'azure:en-US-AvaMultilingualNeural' }, 'fr')).toEqual({
    narrator: 'azure:en-US-AndrewMultilingualNeural',
    female: 'azure:en-US-AvaMultilingualNeural',
  })
  expect(speakIn({ narrator: 'kokoro:af_heart' }, 'ar')).toEqual({ narrator: 'kokoro:af_heart' })
})

test('there is a choice of them, and each can be chosen', () => {
  const offered = EDGE.map(({ name }) => `edge:${name}`).filter(id => speaks(id, 'ja'))
  expect(offered).toEqual(expect.arrayContaining(Object.values(MULTILINGUAL)))
})
