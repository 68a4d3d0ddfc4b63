import { join } from 'node:path'
import { withComment } from './comment-tag.ts'
import { type BookDetails, bookTags, markTags, numbered, tagArgs } from './details.ts'
import { type BookPart, type ExportOptions, encode, levelling, loudnessOnce, MONO, UNTAGGED } from './encode.ts'
import { FORMATS, type PerPart } from './formats.ts'
import { sideBySide } from './side-by-side.ts'

/** One file a part. */
export async function exportParts(
  kind: PerPart,
  parts: BookPart[],
  book: BookDetails,
  options: ExportOptions,
  signal: AbortSignal,
) {
  const loudness = loudnessOnce(signal)
  const { outDir, isBusy, onProgress } = options
  let done = 0
  const files = await sideBySide(parts, { signal, isBusy }, async ({ title, wav }, signal, n) => {
    const lufs = await loudness(wav)
    const file = join(outDir, `${numbered(n + 1, parts.length, title)}.${kind}`)
    const track = `${n + 1}/${parts.length}`
    const plain = { ...bookTags(book), track, title }
    const { tags, finish } =
      kind === 'wav' ? { tags: plain, finish: undefined } : withComment(kind, { ...plain, ...markTags(book) })
    const sound = ['-i', wav, '-af', levelling(lufs, options), ...MONO, ...FORMATS[kind].perPart]
    await encode(file, [...sound, ...UNTAGGED, ...tagArgs(tags), '-f', kind], { signal, finish })
    onProgress?.(++done / parts.length)
    return file
  })
  return { files }
}
