// The follow-along timings beside an M4B: when each sentence is heard.

import { join } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { writeHidden } from '../../../common/files/hidden-file.ts'
import { hundredths } from '../../../common/values.ts'
import { inSlices } from '../slices.ts'
import type { Part } from './parts.ts'

export const TIMINGS = '.listen.json.gz'

/** `starts` are the parts' own, in seconds. Gives the file. */
export async function writeTimings(outDir: string, parts: readonly Part[], starts: readonly number[]) {
  const chapters: { title: string; start: number }[] = []
  // A long book's lines are too many to be turned into one text in one go.
  const lines: Buffer[] = []
  for await (const [n, { title, heard }] of inSlices(parts.entries())) {
    if (!heard) continue
    const at = (secs: number) => hundredths(starts[n] + secs)
    const rows = heard.map(({ t0, t1, text, para }) => JSON.stringify([at(t0), at(t1), text, chapters.length, para]))
    if (rows.length) lines.push(Buffer.from((lines.length ? ',' : '') + rows.join()))
    chapters.push({ title, start: at(0) })
  }
  const head = Buffer.from(`{"chapters":${JSON.stringify(chapters)},"lines":[`)
  const packed = await promisify(gzip)(Buffer.concat([head, ...lines, Buffer.from(']}')]))
  const file = join(outDir, TIMINGS)
  await writeHidden(file, packed)
  return file
}
