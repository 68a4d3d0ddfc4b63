import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { novel } from '../../../main/publish/files/books.fixture.ts'
import { docx } from '../../../main/publish/files/docx.ts'
import { epub } from '../../../main/publish/files/epub.ts'
import { cleanText } from '../cleanup/index.ts'
import { importFile } from './index.ts'

const book = novel(150_000)
const text = (book.chapters ?? []).map(({ text }, n) => `Chapter ${n + 1}\n\n${text}`).join('\n\n')
const files = { 'book.epub': epub(book).bytes, 'book.docx': docx(book).bytes, 'book.txt': text }
const folder = mkdtempSync(join(tmpdir(), 'import-'))
try {
  for (const [name, content] of Object.entries(files)) {
    const path = join(folder, name)
    writeFileSync(path, content)
    // The call starts a thread each time, as it does in the suite; from source the thread compiles its code too.
    const started = performance.now()
    const { chapters } = await importFile(path)
    console.log(`${name} of 150,000 words: ${Math.round(performance.now() - started)} ms`)
    if (name !== 'book.txt') continue
    const cleaned = performance.now()
    for (const { text, title } of chapters) cleanText(text, { title })
    console.log(`the clean-up of its ${chapters.length} chapters: ${Math.round(performance.now() - cleaned)} ms`)
  }
  console.log(
    `memory at most, the makers of the files included: ${Math.round(process.resourceUsage().maxRSS / 1024)} MB`,
  )
} finally {
  rmSync(folder, { recursive: true })
}
