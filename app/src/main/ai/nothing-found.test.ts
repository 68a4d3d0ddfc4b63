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
  'Geen fouten gevonden in deze passage.',
  'O trecho não contém erros.',
  'Inga fel hittades i texten.',
  'Es wurden keine Rechtschreibfehler gefunden.',
  'Помилок не знайдено в цьому уривку.',
  'В тексте нет ошибок.',
  '没有发现错误。',
  'The answer is: none',
  'The chapter doesn’t contradict anything established earlier.',
  `I found no contradictions in this chapter. ${'Nell still has the grey eyes that she had on the quay. '.repeat(8)}`,
])('%j is an all-clear', answer => expect(saysNothingFound(answer)).toBe(true))

test.each([
  '',
  '…',
  'I’m sorry, but I can’t help with content that depicts violence.',
  'I can’t check this passage for mistakes, because it depicts violence.',
  'No problem! Here is the passage, put right: She was late.',
  'There is one mistake: Nell’s eyes are brown here, but they were grey.',
  'Ich kann diesen Text nicht korrigieren.',
  'No puedo corregir los errores de este texto.',
  'There is one mistake: Nell changed her mind.',
  'The passage reads well, but “freind” should be “friend”.',
  `${'She looked for her friend on the quay. '.repeat(8)}It was fine, and there was no change.`,
])('%j is none', answer => expect(saysNothingFound(answer)).toBe(false))
