import { expect, test } from 'vitest'
import { gutenbergNames, realAuthor, realTitle } from './names.ts'

test.each([
  'utilisateur',
  'Utilisateur Windows',
  'Usuario de Microsoft Office',
  'Microsoft Office-Benutzer',
  'User',
  'Учетная запись Майкрософт',
  'Unknown Author',
])('Office’s own name %j is no author', name => expect(realAuthor(name)).toBe(''))

test('a name is one, and so is a title that only begins like Word’s own', () => {
  expect(['Anaïs Béraud', 'Autor Novak', 'Usuario Cero', 'Ada Quill, Microsoft'].map(realAuthor)).toEqual([
    'Anaïs Béraud',
    'Autor Novak',
    'Usuario Cero',
    'Ada Quill, Microsoft',
  ])
  expect(['Documento1', 'Sans titre', 'Dokument einer Reise'].map(realTitle)).toEqual(['', '', 'Dokument einer Reise'])
})

test.each([
  'The Project Gutenberg eBook of Frankenstein, by Mary Shelley',
  'The Project Gutenberg E-text of Frankenstein, by Mary Shelley.',
  'Project Gutenberg’s Frankenstein, by Mary Shelley',
  '***Project Gutenberg’s Etext of Frankenstein, by Mary Shelley***',
])('%s', page => expect(gutenbergNames(page)).toEqual({ title: 'Frankenstein', author: 'Mary Shelley' }))
