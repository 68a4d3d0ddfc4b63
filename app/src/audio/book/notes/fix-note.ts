// What a person writes about a recording, turned into fixes: for single sentences, and for the whole book.
export * from './book-notes.ts'
export * from './line-notes.ts'
export { RE } from './note-words.ts'
