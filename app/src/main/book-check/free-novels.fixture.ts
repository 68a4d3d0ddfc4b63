// Whole novels that nobody damaged, for measuring what the rules do to them.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { inflateSync } from 'node:zlib'
import { readNovel } from '../../../test/novels.ts'
import type { ChapterText } from '../../common/records/finding.ts'
import { curl } from '../../shell/pub-rules/curl.ts'

export interface Novel {
  name: string
  chapters: ChapterText[]
}

/** A Debian package with Jane Austen's six novels; its files are read without what it is made for. */
const PACKAGE = 'r-cran-janeaustenr'
const DATA = 'usr/lib/R/site-library/janeaustenr/data/Rdata.rdb'
const SHORTEST = 100_000

function packageFile() {
  if (existsSync(`/${DATA}`)) return `/${DATA}`
  const folder = fileURLToPath(new URL('../../../../node_modules/.cache/free-novels/', import.meta.url))
  if (!existsSync(folder + DATA)) {
    mkdirSync(folder, { recursive: true })
    execFileSync('apt-get', ['download', '-q', PACKAGE], { cwd: folder, stdio: 'ignore' })
    const file = readdirSync(folder).find(name => name.startsWith(PACKAGE))
    if (file) execFileSync('dpkg-deb', ['-x', file, '.'], { cwd: folder })
  }
  return folder + DATA
}

/** The lines of one stored table of text: each has a header that ends in 9, its length, and its letters. */
function linesOf(table: Buffer) {
  const lines: string[] = []
  for (let at = table.indexOf('\0\x04\0\x09', 0, 'latin1'); at >= 0 && at + 8 <= table.length; ) {
    if (table.readUInt32BE(at) !== 0x00040009) break
    const length = table.readUInt32BE(at + 4)
    lines.push(table.toString('utf8', at + 8, at + 8 + length))
    at += 8 + length
  }
  return lines
}

/** As an author types it today: a paragraph is one line, quotation marks are curly and dashes long. */
const asTypedToday = (text: string) =>
  curl(
    text
      .replace(/(?<=[^\n]{50})\n(?=\S)/g, ' ')
      .replace(/_([^_]+)_/g, '*$1*')
      .replace(/--+/g, '—'),
  )

/** None where there is no Debian, or no way to its packages. */
export async function austen(): Promise<Novel[]> {
  const novels: Novel[] = []
  try {
    const data = readFileSync(packageFile())
    for (let at = 0; at + 4 < data.length; ) {
      const { buffer, engine } = inflateSync(data.subarray(at + 4), { info: true }) as unknown as {
        buffer: Buffer
        engine: { bytesWritten: number }
      }
      at += 4 + engine.bytesWritten
      const text = linesOf(buffer).join('\n')
      if (text.length < SHORTEST) continue
      const { title, chapters } = await readNovel('austen.txt', Buffer.from(text))
      novels.push({
        name: text.trimStart().split('\n')[0] || title,
        chapters: chapters.map(({ title, text }) => ({ title, text: asTypedToday(text) })),
      })
    }
  } catch (error) {
    console.log(`(without Jane Austen’s novels: ${(error as Error).message.split('\n')[0]})`)
  }
  return novels
}
