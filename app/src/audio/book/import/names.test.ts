import { expect, test } from 'vitest'
import { realAuthor, realTitle } from './names.ts'

test.each(['utilisateur', 'Utilisateur Windows', 'Usuario de Microsoft Office', 'Microsoft Office-Benutzer', 'User'])(
  'Office’s own name %j is no author',
  name => expect(realAuthor(name)).toBe(''),
)

test('a name is one, and so is a title that only begins like Word’s own', () => {
  expect(['Anaïs Béraud', 'Autor Novak', 'Usuario Cero'].map(realAuthor)).toEqual([
    'Anaïs Béraud',
    'Autor Novak',
    'Usuario Cero',
  ])
  expect(['Documento1', 'Sans titre', 'Dokument einer Reise'].map(realTitle)).toEqual(['', '', 'Dokument einer Reise'])
})
