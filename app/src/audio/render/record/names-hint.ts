import type { Project } from '../../book/project/project.ts'
import type { Chapter } from '../../book/project/records.ts'
import type { Misheard } from '../qa/index.ts'

const MOST_CHARACTERS = 260
const NAME = "\\p{Lu}[\\p{Ll}’']+(?:[ -]\\p{Lu}[\\p{Ll}’']+)*"
/** A name inside a sentence, where a capital means something, or right after a speech. */
const INSIDE = new RegExp(`(?:[\\p{Ll},;:]|[,?!…][”’"'])\\s+["“‘']?(${NAME})`, 'gu')
const TWO_WORDS = /^[\p{L}'’-]+ [\p{L}'’-]+$/u

/** Names found twice or more, most often first. */
function namesIn(text: string) {
  const found = new Map<string, { times: number; owns: boolean }>()
  for (const [, said] of text.matchAll(INSIDE)) {
    const name = said.replace(/[’']s$/, '')
    // "I’m" has a capital of its own.
    if (name.length <= 2 || /^I[’']/.test(name)) continue
    const known = found.get(name) ?? { times: 0, owns: false }
    found.set(name, { times: known.times + 1, owns: known.owns || name !== said })
  }
  return [...found]
    .filter(([, { times }]) => times > 1)
    .sort((a, b) => b[1].times - a[1].times)
    .map(([name, { owns }]) => (owns ? `${name}, ${name}’s` : name))
}

/** Two-word terms that a take of the chapter was heard to run together. */
const heardAsOne = (chapter: Chapter) =>
  chapter.lines
    .flatMap(line => line.takes.flatMap(take => (take.m?.wrong as Misheard[] | undefined) ?? []))
    .filter(([written, heard]) => TWO_WORDS.test(written) && heard && !heard.includes(' '))
    .map(([written]) => written)

/** The names that the listen-back should expect. */
export function namesHint(project: Project, chapter: Chapter) {
  const text = chapter.lines.map(line => line.spoken || line.text).join(' ')
  const entries = [
    ...project.data.cast.map(({ name }) => name),
    ...project.data.pronounce.map(({ written }) => written),
    ...heardAsOne(chapter),
    ...namesIn(text),
  ]
  const taken: string[] = []
  for (const entry of entries) {
    if (!entry || taken.includes(entry) || taken.join(', ').length + entry.length >= MOST_CHARACTERS) continue
    taken.push(entry)
  }
  return taken.length ? `${taken.join(', ')}.` : ''
}
