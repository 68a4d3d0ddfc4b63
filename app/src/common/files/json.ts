import { isRecord } from '../values.ts'

/** Undefined, which no JSON spells, when the text is none. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/**
 * The one JSON object in an AI's answer, in a code fence or with words around it. Curly quotes and a comma before a
 * closing bracket are mended when it can't be read as it stands. Null when there is none.
 */
export function objectInAnswer(answer: unknown) {
  const text = String(answer ?? '').replace(/```(?:json)?/gi, '')
  const from = text.indexOf('{')
  const to = text.lastIndexOf('}')
  if (from < 0 || to < from) return null
  const json = text.slice(from, to + 1)
  const value = parseJson(json) ?? parseJson(json.replace(/[“”]/g, '"').replace(/,(?=\s*[}\]])/g, ''))
  return isRecord(value) ? value : null
}
