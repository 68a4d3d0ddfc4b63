import { expect, test } from 'vitest'
import { type ListState, shownEntries } from './file-list.ts'

test('a file that a Mac named is found by what is typed elsewhere', () => {
  const entries = ['Müller.docx'.normalize('NFD'), 'Muller.docx'].map(name => ({
    name,
    folder: false,
    changed: 0,
    size: 0,
  }))
  const list: ListState = {
    entries,
    mode: 'open-file',
    extensions: [],
    find: 'müll',
    withHidden: false,
    order: 'name',
    isDown: false,
  }
  expect(shownEntries(list)).toEqual([entries[0]])
})
