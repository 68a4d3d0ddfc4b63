import { plainAnswer, squash } from '../compare-words.ts'

/** A chapter's summary and facts; nothing when the answer has neither. */
export function readNote(answer: string) {
  const text = plainAnswer(answer)
  const summary = squash(/SUMMARY *:([\s\S]*?)(?=\n[ \t#]*FACTS *:|$)/i.exec(text)?.[1] ?? '').slice(0, 700)
  const facts = (/FACTS *:([\s\S]*)/i.exec(text)?.[1] ?? '')
    .split('\n')
    .map(line => line.replace(/^\s*(?:[-*•]|\d+[.)](?!\d))/, '').trim())
    .filter(fact => fact.length >= 7 && fact.length < 260 && !/^none\b/i.test(fact))
    .slice(0, 14)
  return summary || facts.length ? { summary, facts } : undefined
}
