import { parseJson as parsed } from '../../common/files/json.ts'

/**
 * Reads an AI's answer as JSON, in a code fence or with words around it; null when it is none. Unlike `objectInAnswer`
 * it takes any kind of value and mends nothing.
 */
export function parseJson(text: string | null | undefined): unknown {
  const answer = (text ?? '')
    .trim()
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/```$/, '')
    .trim()
  const whole = parsed(answer)
  if (whole !== undefined) return whole
  const from = answer.indexOf('{')
  return from < 0 ? null : (parsed(answer.slice(from, answer.lastIndexOf('}') + 1)) ?? null)
}
