// Records of older copies of the suite don't say which answers about AI their titles only started with.

import { isRecord, listOf, recordOf } from '../../../common/values.ts'

type Stored = Record<string, unknown>

const isAnswered = (answer: unknown) => answer === 'none' || answer === 'assisted'

/** Who gave an answer that no title starts with, or kept anything in Rights, has seen the other answers there too. */
function hasSeenRights({ ai, rights, parts, manuscript }: Stored) {
  const { text, images, translation, narration, edited, note } = recordOf(ai)
  const { notes, registered, done, models } = recordOf(rights)
  const hasBook = !!recordOf(parts).book || !!recordOf(manuscript).file
  return (
    [text, images].some(isAnswered) ||
    (text === 'generated' && !hasBook) ||
    narration === 'human' ||
    [translation, edited, note, notes, registered].some(Boolean) ||
    listOf(models).length > 0 ||
    Object.keys(recordOf(done)).length > 0
  )
}

/** Without a trace of the author, "generated" may be what the title started with: it stays, and is asked about in Rights. */
export function withUnseen(stored: Stored): Stored {
  const { ai } = stored
  if (!isRecord(ai) || Array.isArray(ai.unseen) || hasSeenRights(stored)) return stored
  return { ...stored, ai: { ...ai, unseen: ['text', 'images'] } }
}
