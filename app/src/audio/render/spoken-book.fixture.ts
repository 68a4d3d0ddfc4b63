import { execFile } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { promisify } from 'node:util'
import { Project } from '../book/project/project.ts'
import { readWav, resample, trim, writeWav } from '../sound/wav.ts'

const exec = promisify(execFile)

const TEXT = `The harbour lay quiet under the snow, and nobody had crossed the ice since morning. Mara counted the boats twice, and then once more, because the number would not hold still.

“There were nine of them yesterday,” she said. “I wrote it down in the book.”

“Then the book is wrong,” said her brother, and he pulled his cap over his ears. He had never liked the book; it remembered things that he would rather forget.

They walked along the quay to the last lamp, where the old ferryman kept his hut. A light burned behind the shutters, and there was a smell of tar and of burnt coffee. Mara knocked, waited for a while, and knocked again.

“Come in, or stay out, but shut the door,” a voice called from inside. The ferryman sat by the stove with a net across his knees, and his hands went on working while he looked at them.

“One of the boats went out in the night,” he said. “No lantern and no oars. It went against the wind, slowly, as if somebody had asked it to.”

Nobody said anything for a long time. The snow slid from the roof with a soft sound, and far out on the water a bell began to ring.`

/** Speaks a text with the computer's own voice. */
export async function say(text: string, file: string) {
  await exec('espeak-ng', ['-s', '165', '-w', file, '--', text])
}

/** The same as a recording of the studio's own rate. */
export async function sayAt24k(text: string, file: string) {
  await say(text, file)
  const { samples, rate } = readWav(file)
  writeWav(file, resample(trim(samples, rate), rate, 24_000), 24_000)
}

/** A project whose every line is spoken. */
export async function spokenBook(root: string, titles: string[], text = TEXT) {
  const book = Project.create(root, {
    title: 'The Ninth Boat',
    author: 'Jane Doe',
    chapters: titles.map(title => ({ title, text })),
  })
  for (const { id } of book.data.chapters) {
    const chapter = book.chapter(id)
    mkdirSync(book.audioDir(id), { recursive: true })
    await Promise.all(chapter.lines.map(line => say(line.text, book.takePath(id, line, 0))))
    for (const line of chapter.lines) book.addTake(chapter, line, {})
    book.saveChapter(chapter)
  }
  return book
}
