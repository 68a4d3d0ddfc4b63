// What the writer is asked of a passage. A small writer repeats a pattern with placeholders, so each form is taught by a
// worked example.

import { countWords } from '../../../common/language/every-script.ts'
import type { Piece } from '../../book-rules/text.ts'
import type { ReadKind } from '../events.ts'
import { FACT_KINDS } from './types.ts'

/** Raised whenever the wording below changes: what was read under other questions is read again. */
export const READ_V = 2

export const PROOF_SYSTEM = `You are a careful proofreader of fiction. Find the real mistakes in the passage:
a misspelled word (freind for friend), a wrong word (loose for lose), a missing apostrophe (cant for can't), a missing word (went the door for went to the door), a verb that does not agree with its subject (they was for they were).
Leave the style, the choice of words and the way a character speaks alone. Never rewrite a sentence.
Write one line for each mistake and nothing else: the mistake copied from the passage with two or three words around it, then =>, then the same words put right.

An example. The passage:
Petra climbed the stairs and knocked on there door. The twins was asleep, and the dog didnt even lift its head. She left the parcel beside mat and dissapeared into the rain.
Its whole answer:
knocked on there door => knocked on their door
The twins was asleep => The twins were asleep
the dog didnt even => the dog didn't even
parcel beside mat and => parcel beside the mat and
and dissapeared into => and disappeared into

Do not copy the passage out. Do not explain. If the passage has no mistakes, answer with the single word NONE.`

export const PROOF_ASK = 'The mistakes, one a line (wrong => right), or NONE:'

export const FACT_SYSTEM = `You read a passage of a novel and note what it states plainly about its named characters, so that a later chapter can be checked against it.
Write one fact a line: the character's name, then |, then one of these words: ${FACT_KINDS.join(', ')}, then |, then the value in a few words taken from the passage.

An example. The passage:
Corwin Adeyemi, a locksmith, was fifty-two and had the same hazel eyes as his sister Bettina. Across the table sat Marguerite, who wore her silver hair loose and still lived in Ludlow.
Its whole answer:
Corwin Adeyemi | age | fifty-two
Corwin Adeyemi | job | locksmith
Corwin Adeyemi | eyes | hazel
Corwin Adeyemi | sibling | Bettina
Marguerite | hair | silver
Marguerite | home | Ludlow

Note only what the passage says outright. Never guess. Note nobody the passage does not name. Do not copy the passage out. If it states no such facts, answer with the single word NONE.`

const passage = (text: string) => `The passage:\n"""\n${text.trim()}\n"""`

/** `words` is the size of a piece, `max` the longest answer in tokens. */
export const QUESTIONS: Record<ReadKind, { system: string; user(text: string): string; words: number; max: number }> = {
  proof: { system: PROOF_SYSTEM, user: text => `${passage(text)}\n\n${PROOF_ASK}`, words: 320, max: 380 },
  facts: { system: FACT_SYSTEM, user: passage, words: 900, max: 320 },
}

/** A chapter cut at line ends into pieces of at least `size` words, but for the last. */
export function pieces(text: string, size: number) {
  const cut: Piece[] = []
  let [at, end, words] = [0, 0, 0]
  for (const line of text.split('\n')) {
    end += line.length + 1
    words += countWords(line)
    if (words < size && end <= text.length) continue
    if (words) cut.push({ at, text: text.slice(at, end) })
    at = end
    words = 0
  }
  return cut
}
