import { PersonError } from '../../../../common/errors.ts'
import { isNamedPart } from '../../../../common/language/heading-words.ts'
import { withLineFeeds } from '../../../../common/text.ts'
import { splitParts, stripGutenberg, stripIllustrations } from '../../cleanup/index.ts'
import { sortedParts } from '../left-out.ts'
import type { ImportResult } from '../result.ts'
import { withGaps } from './set-in.ts'
import { withoutQuoteSigns } from './text.ts'

const SENTENCE_END = /[.,;:…"”'’)。，；：」』）]$/
const NO_TITLE = /^(?:(?:chapter|chap|ch|episode|part|prologue)(?![a-z])|https?:\/\/)/i

/** The title that a pasted text's first line gives, or empty. */
export function pasteTitle(text: string) {
  const line = (/\S[^\r\n]*/.exec(text)?.[0] ?? '').trim().replace(/^#+\s*/, '')
  const words = line.match(/[\p{L}\p{N}]+/gu)?.length ?? 0
  const reads = line.length <= 80 && words >= 1 && words <= 12 && !SENTENCE_END.test(line) && !NO_TITLE.test(line)
  return reads && !isNamedPart(line) ? line : ''
}

/** Pasted text as an import result; `title` is what the person typed, possibly empty. */
export function fromPaste(text: string, title = ''): ImportResult {
  const story = stripGutenberg(withoutQuoteSigns(withLineFeeds(text)))
  const { text: plain, removed, samples } = stripIllustrations(story.text)
  const name = title.trim() || pasteTitle(plain)
  const { chapters, leftOut } = sortedParts(splitParts(withGaps(plain)), name)
  if (!chapters.length) throw new PersonError('Paste some text first.', { code: 'empty' })
  return {
    title: name,
    author: '',
    chapters,
    leftOut,
    source: { kind: 'paste', at: Date.now() },
    warnings: [],
    stripped: story.removed,
    pictures: removed,
    pictureSamples: samples,
  }
}
