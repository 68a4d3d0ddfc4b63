import { expect, test } from 'vitest'
import { saysNothingFound } from './nothing-found.ts'

test.each([
  '**None**.',
  'The passage is clean, so: NONE',
  'I couldn’t find any spelling mistakes in this passage.',
  'There are no spelling or grammar errors.',
  'The passage is correct as written.',
  'The chapter does not contradict the story so far.',
  'The passage states no such facts.',
  'Keine Fehler gefunden.',
  'Il n’y a pas d’erreurs dans ce passage.',
  'No hay errores en el pasaje.',
  'У тексті немає помилок.',
  '間違いはありません。',
  'Geen fouten.',
])('%j is an all-clear', answer => expect(saysNothingFound(answer)).toBe(true))

test.each([
  '',
  '…',
  'I’m sorry, but I can’t help with content that depicts violence.',
  'I can’t check this passage for mistakes, because it depicts violence.',
  'No problem! Here is the passage, put right: She was late.',
  'There is one mistake: Nell’s eyes are brown here, but they were grey.',
  'Ich kann diesen Text nicht korrigieren.',
  'No puedo corregir este texto.',
  `${'She looked for her friend on the quay. '.repeat(8)}It was fine, and there was no change.`,
])('%j is none', answer => expect(saysNothingFound(answer)).toBe(false))
