function parsed(text: string): { value: unknown } | null {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return null
  }
}

/** Reads an AI's answer as JSON, in a code fence or with words around it; null when it is none. */
export function parseJson(text: string | null | undefined): unknown {
  const answer = (text ?? '')
    .trim()
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/```$/, '')
    .trim()
  const whole = parsed(answer)
  if (whole) return whole.value
  const from = answer.indexOf('{')
  return from < 0 ? null : (parsed(answer.slice(from, answer.lastIndexOf('}') + 1))?.value ?? null)
}
