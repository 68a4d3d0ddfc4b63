import { expect, test } from 'vitest'
import { copyrightPage } from '../../../shell/pub-rules/disclosure.ts'
import { isStory } from './story.ts'

test.each(['en', 'de', 'fr', 'pl', 'tr', 'ru', 'el', 'ja', 'zh', 'ar', 'he', 'hi'])(
  'a copyright page that was made here comes back as none of the story (%s)',
  language => {
    const ai = { text: 'generated', images: 'generated', translation: 'generated', edited: 'extensive' } as const
    const page = copyrightPage({ title: 'Salt', author: 'Mara', language, ai, publisher: 'Quay' })
    expect(isStory(page.replaceAll('\n', '\n\n'))).toBe(false)
  },
)
