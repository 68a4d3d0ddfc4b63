interface Answer {
  body: AsyncIterable<Uint8Array> | null
  text(): Promise<string>
}

/** An answer's text; null as soon as it proves longer than so many characters: an answer may have no end. */
export async function textUpTo(answer: Answer, chars: number) {
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true })
  let text = answer.body ? '' : await answer.text()
  for await (const bytes of answer.body ?? []) {
    text += decoder.decode(bytes, { stream: true })
    if (text.length > chars) return null
  }
  text += decoder.decode()
  return text.length > chars ? null : text
}
