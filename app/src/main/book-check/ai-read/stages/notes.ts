import { readNote } from '../answers/note.ts'
import { noteQuestion } from '../questions.ts'
import { type Read, unchanged } from '../read.ts'

/** A summary and the facts of every chapter that has none for its present text. */
export async function notesStage(read: Read) {
  const { notes } = read.check()
  const chapters = unchanged(read).filter(({ id, hash }) => notes[id]?.hash !== hash)
  read.begin('notes', chapters.length)
  for (const [done, chapter] of chapters.entries()) {
    read.progress(done, chapter.place)
    // Asked about an empty chapter, a writer makes facts up, and later chapters would be held to them.
    const note = chapter.words ? readNote((await read.ask(noteQuestion(chapter))) ?? '') : { summary: '', facts: [] }
    if (note)
      await read.keep(chapter, check => {
        check.notes[chapter.id] = { ...note, hash: chapter.hash }
      })
  }
}
