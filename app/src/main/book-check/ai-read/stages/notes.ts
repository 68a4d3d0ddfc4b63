import type { Note } from '../../types.ts'
import { readNote } from '../answers/note.ts'
import { clip } from '../compare-words.ts'
import { askedInParts } from '../in-parts.ts'
import { noteQuestion } from '../questions.ts'
import { type Read, type ReadChapter, unchanged } from '../read.ts'

const LONGEST_SUMMARY = 700

/** Nothing unless every part of the chapter was answered. */
async function noteOf(read: Read, chapter: ReadChapter): Promise<Omit<Note, 'hash'> | undefined> {
  // Asked about an empty chapter, a writer makes facts up, and later chapters would be held to them.
  if (!chapter.words) return { summary: '', facts: [] }
  const notes: Omit<Note, 'hash'>[] = []
  for (const question of askedInParts(read.tokens, chapter.text, text => noteQuestion({ ...chapter, text }))) {
    const note = readNote((await read.ask(question)) ?? '')
    if (!note) return undefined
    notes.push(note)
  }
  const each = LONGEST_SUMMARY / notes.length
  return {
    summary: notes.map(({ summary }) => clip(summary, each)).join(' '),
    facts: notes.flatMap(({ facts }) => facts),
  }
}

/** A summary and the facts of every chapter that has none for its present text. */
export async function notesStage(read: Read) {
  const { notes } = read.check()
  const chapters = unchanged(read).filter(({ id, hash }) => notes[id]?.hash !== hash)
  read.begin('notes', chapters.length)
  for (const [done, chapter] of chapters.entries()) {
    read.progress(done, chapter.place)
    const note = await noteOf(read, chapter)
    if (note)
      await read.keep(chapter, check => {
        check.notes[chapter.id] = { ...note, hash: chapter.hash }
      })
  }
}
