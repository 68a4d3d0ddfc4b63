import { PersonError } from '../../../common/errors.ts'
import { splitChapters, stripGutenberg, stripIllustrations } from '../cleanup/index.ts'
import type { ImportResult } from './result.ts'

const SENTENCE_END = /[.,;:…"”'’)]$/
const NO_TITLE = /^(?:(?:chapter|chap|ch|episode|part|prologue)(?![a-z])|https?:\/\/)/i

/** The title that a pasted text's first line gives, or empty. */
export function pasteTitle(text: string) {
  const line = (/\S[^\r\n]*/.exec(text)?.[0] ?? '').trim().replace(/^#+\s*/, '')
  const words = line.match(/[\p{L}\p{N}]+/gu)?.length ?? 0
  const reads = line.length <= 80 && words >= 1 && words <= 12 && !SENTENCE_END.test(line) && !NO_TITLE.test(line)
  return reads ? line : ''
}

/** Pasted text as an import result; `title` is what the person typed, possibly empty. */
export function fromPaste(text: string, title = ''): ImportResult {
  const story = stripGutenberg(text.replace(/\r\n?/g, '\n'))
  const { text: plain, removed, samples } = stripIllustrations(story.text)
  const chapters = splitChapters(plain)
  if (!chapters[0]?.text) throw new PersonError('Paste some text first.', { code: 'empty' })
  const name = title.trim() || pasteTitle(plain)
  return {
    title: name,
    author: '',
    chapters: chapters.map((chapter, n) => ({
      title: chapter.title || (chapters.length === 1 && name) || `Chapter ${n + 1}`,
      text: chapter.text,
    })),
    source: { kind: 'paste', at: Date.now() },
    warnings: [],
    stripped: story.removed,
    pictures: removed,
    pictureSamples: samples,
  }
}
