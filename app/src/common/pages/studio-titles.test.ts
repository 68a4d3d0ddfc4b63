import { expect, test } from 'vitest'
import { QFStudioTitles } from './studio-titles.ts'

test.each([
  ['My Book — Write — Quillane Forge', 'My Book'],
  ['Chapter One | Xandrel Text', 'Chapter One'],
  ['Notes-xandreltext', 'Notes'],
  ['Write - Xandrel Manga - Studio', 'Write'],
  ['A Tale of Write', 'A Tale of Write'],
  ['Notes — write', 'Notes'],
  ['Welcome to Xandrel Text', 'Welcome to Xandrel Text'],
  [undefined, ''],
])('%s is called %s', (title, name) => {
  expect(QFStudioTitles.clean(title)).toBe(name)
})

test('pages with a name of the suite’s own', () => {
  const { name, own } = QFStudioTitles
  expect(name('manga', '/TOOLS/AI-MANGA-GENERATOR/', 'Free AI manga maker')).toBe('Studio')
  expect(name('write', '/dashboard/projects.php', 'x')).toBe('My books')
  expect(name('write', '/dashboard/projects.php/', 'Books | Xandrel Text')).toBe('Books')
  expect([own('audio', '/manga-gallery'), own('constructor', '/')]).toEqual(['', ''])
})
