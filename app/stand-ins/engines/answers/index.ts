// What the stand-in writer says. Each subject has a file of answerers; add yours to SUBJECTS.

import { listOf, recordOf, stringOf } from '../../../src/common/values.ts'
import { audiobook } from './audiobook.ts'
import { bookCheck } from './book-check.ts'
import { covers } from './covers.ts'
import { manga } from './manga.ts'
import { byLength } from './prose.ts'
import { publish } from './publish.ts'
import type { Answerer, Question } from './question.ts'
import { fitting } from './schema.ts'
import { write } from './write.ts'

/** The first answerer that fits answers. */
const SUBJECTS: (readonly Answerer[])[] = [
  // One subject a line.
  bookCheck,
  audiobook,
  write,
  publish,
  covers,
  manga,
]

export const PLAIN_ANSWER = 'This is the stand-in writer: it has no model behind it, and no answer to this question.'

function questionOf(body: Record<string, unknown>): Question {
  const messages = listOf(body.messages).map(message => {
    const { role, content } = recordOf(message)
    const parts = listOf(content).map(recordOf)
    return {
      role,
      text: stringOf(content) || parts.map(part => stringOf(part.text)).join(''),
      pictures: parts.filter(part => part.type === 'image_url').length,
    }
  })
  const joined = (some: typeof messages) => some.map(({ text }) => text).join('\n')
  const format = recordOf(body.response_format)
  return {
    system: joined(messages.filter(({ role }) => role === 'system')),
    user: joined(messages.slice(-1)),
    all: joined(messages),
    pictures: messages.reduce((sum, { pictures }) => sum + pictures, 0),
    // With most chat templates the real engine holds nobody to `json_object` alone.
    schema: format.schema ?? recordOf(format.json_schema).schema ?? body.json_schema,
  }
}

/** The answer to the body of a chat request. */
export function answerTo(body: unknown) {
  const question = questionOf(recordOf(body))
  const fits = ({ asks }: Answerer) => asks.test(question.all)
  const said = SUBJECTS.flat().find(fits)?.answer(question)
  if (said !== undefined) return typeof said === 'string' ? said : JSON.stringify(said)
  if (question.schema) return JSON.stringify(fitting(question.schema))
  return fits(byLength) ? String(byLength.answer(question)) : PLAIN_ANSWER
}
