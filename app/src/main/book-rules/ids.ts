import { createHash } from 'node:crypto'

const digest = (text: string) => createHash('sha1').update(text, 'utf8').digest('hex')

/** The id of a finding, from what makes it this finding and no other. The same on every computer: ids are stored. */
export const idOf = (...parts: unknown[]) =>
  `f${digest(parts.map(part => String(part ?? '')).join('\u0001')).slice(0, 14)}`

export const hashText = (text?: string | null) => digest(text ?? '').slice(0, 16)

/** Makes ids that differ within one scan: the second finding with the same parts gets "-1" and so on. */
export function freshIds() {
  const made = new Map<string, number>()
  return (...parts: unknown[]) => {
    const id = idOf(...parts)
    const times = made.get(id) ?? 0
    made.set(id, times + 1)
    return times ? `${id}-${times}` : id
  }
}
