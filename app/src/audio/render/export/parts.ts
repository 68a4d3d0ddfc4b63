import { join } from 'node:path'
import { type BookDetails, bookTags, markTags, numbered, tagArgs } from './details.ts'
import { type BookPart, type ExportOptions, encode, levelling, loudnessAhead, MONO, MP3, type Step } from './encode.ts'

const KINDS = {
  mp3: { codec: MP3, marked: true },
  flac: { codec: ['-c:a', 'flac'], marked: true },
  wav: { codec: ['-c:a', 'pcm_s16le'], marked: false },
}
export type PartKind = keyof typeof KINDS

/** One file a part. */
export async function exportParts(
  kind: PartKind,
  parts: BookPart[],
  book: BookDetails,
  options: ExportOptions,
  step: Step,
) {
  const { codec, marked } = KINDS[kind]
  const loudness = loudnessAhead()
  const files: string[] = []
  for (const [n, { title, wav }] of parts.entries()) {
    const lufs = await loudness(wav)
    if (parts[n + 1]) void loudness(parts[n + 1].wav)
    const file = join(options.outDir, `${numbered(n + 1, parts.length, title)}.${kind}`)
    const track = `${n + 1}/${parts.length}`
    const tags = tagArgs({ ...bookTags(book), ...(marked && markTags(book)), track, title })
    const args = ['-i', wav, '-af', levelling(lufs, options), ...MONO, ...codec, ...tags, '-f', kind]
    await encode(file, args, step)
    files.push(file)
    options.onProgress?.((n + 1) / parts.length)
  }
  return { files }
}
