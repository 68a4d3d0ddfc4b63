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
    const note = readNote((await read.ask(noteQuestion(chapter))) ?? '')
    if (note)
      read.keep(chapter, check => {
        check.notes[chapter.id] = { ...note, hash: chapter.hash }
      })
  }
}
