/*
 * Checks which paragraphs at a chapter's head withOpening takes for a motto and where the small
 * capitals begin, by flattening the blocks of a short text into plain strings that show both.
 */
import { expect, test } from 'vitest'
import { withOpening } from './opening.ts'
import { blocks } from './text.ts'

const STORY = 'She counted the sacks again, and there were forty-one.'

/** A motto's paragraphs in brackets, and the chapter's opening words in capitals. */
const set = (text: string) =>
  withOpening(blocks(text)).map(block => {
    if (block.type === 'break') return '* * *'
    const words = block.runs.map(({ t, sc }) => (sc ? t.toUpperCase() : t)).join('')
    return block.motto ? `[${words}]` : words
  })

const OPENED = 'SHE COUNTED THE sacks again, and there were forty-one.'

// A credit counts only below another paragraph, with no dashed paragraph right after it and at
// most 500 characters up to it. STORY has 54, so twelve of them make 648 and the credit far below
// leaves no motto. In the third case the break is expected to vanish, since the gap under a motto
// already stands for it.
test.each([
  ['a chapter', [STORY, STORY], [OPENED, STORY]],
  ['a motto', ['All is salt.', '— T. S. Eliot', STORY, STORY], ['[All is salt.]', '[— T. S. Eliot]', OPENED, STORY]],
  [
    'one that ends with a break',
    ['All is salt.', '—Proverb', '* * *', STORY],
    ['[All is salt.]', '[—Proverb]', OPENED],
  ],
  ['a part’s page', ['*All is salt.*', '– Candide'], ['[All is salt.]', '[– Candide]']],
  ['what is said in turn', [STORY, '— Où vas-tu ?', '— Dehors.', STORY], [OPENED, '— Où vas-tu ?', '— Dehors.', STORY]],
  [
    'what is broken off, or goes on',
    [STORY, '— Mais je croyais que tu —', STORY],
    [OPENED, '— Mais je croyais que tu —', STORY],
  ],
  ['what is said without a stop', [STORY, '— Jag vet inte', '— Jo.'], [OPENED, '— Jag vet inte', '— Jo.']],
  ['a list', [STORY, '- Salt', '- Rope'], [OPENED, '- Salt', '- Rope']],
  ['a credit far below', [STORY.repeat(12), '— T. S. Eliot'], [OPENED + STORY.repeat(11), '— T. S. Eliot']],
])('%s', (_, paragraphs, shown) => expect(set(paragraphs.join('\n\n'))).toEqual(shown))
