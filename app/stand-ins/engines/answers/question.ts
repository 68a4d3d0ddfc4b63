// What an answerer is given, and the few things that most of them need.

export interface Question {
  /** The system messages, joined. */
  system: string
  /** The last message. */
  user: string
  /** Every message, joined. */
  all: string
  /** How many pictures came with it. */
  pictures: number
  /** The JSON schema that the answer is held to, if any. */
  schema: unknown
}

/** One kind of question. */
export interface Answerer {
  /** Found in `all` of every such question and in no other: a phrase of its instruction. */
  asks: RegExp
  /** Text goes out as it is, anything else as JSON. */
  answer(question: Question): string | object
}

/** The same number for the same text, so that the same question always gets the same answer. */
export function seedOf(text: string) {
  let seed = 0x811c9dc5
  for (let at = 0; at < text.length; at++) seed = Math.imul(seed ^ text.charCodeAt(at), 0x01000193)
  return seed >>> 0
}

/** A function that picks from lists, in an order that only the text decides. */
export function picker(text: string) {
  let state = seedOf(text)
  return <T>(list: readonly T[]) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return list[Math.floor((state / 2 ** 32) * list.length)]
  }
}
