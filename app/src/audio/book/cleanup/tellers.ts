// Chapters named for who tells them: "Ysolde", "KAEL", and "Ysolde" again. Only their coming again tells them from a
// short line of the story.

import { countWords } from '../../../common/language/every-script.ts'
import { capsTitle, hasHeadingForm, isBookHead } from './headings.ts'
import { SCENE_RX } from './scenes.ts'
import { countOf, partNames } from './set-names.ts'

/** One to three words in letters alone: Q’eshri, Anna Maria, az-Mahn. */
const NAME = /^\p{Lu}[\p{L}\p{M}’'-]*(?: [\p{L}\p{M}’'-]+){0,2}$/u
/** "Scene II" comes again in each act. */
const SCENE = /^(?:sc[eè]n[ea]|szene|escena|cena)\b/iu
const LONGEST = 30
/** So many words follow each; under a signature, a speaker or a place there are soon fewer. */
const LEAST_CHAPTER = 400
const LEAST_TELLERS = 2
const LEAST_CHAPTERS = 4
/** Counted chapters have a few tellers each; of greater parts there are fewer. */
const MOST_IN_ONE = 6

/** A letter's last words, over its signature: "With love," */
const isClosing = (line = '') => /,$/.test(line)

const NONE: ReadonlySet<number> = new Set()

/** The lines that name a chapter's teller. One that is followed by a few words only makes all of its name doubtful. */
export function tellers(lines: readonly string[]): ReadonlySet<number> {
  const named = new Map<string, number[]>()
  const written = lines.flatMap((line, n) => (line && !SCENE_RX.test(line) ? [n] : []))
  let counted = 0
  for (const [at, n] of written.entries()) {
    const line = lines[n]
    if (line.length > LONGEST || lines[n - 1] || lines[n + 1]) continue
    if (hasHeadingForm(line)) {
      if (countOf(line) && !isBookHead(line)) counted++
      continue
    }
    if (!NAME.test(line) || SCENE.test(line)) continue
    if (isClosing(lines[written[at - 1]])) continue
    const name = line.toLowerCase()
    const known = named.get(name)
    if (known) known.push(n)
    else named.set(name, [n])
  }
  for (const [name, places] of named) if (places.length < 2) named.delete(name)
  /** Those that a chapter follows, before the next name. */
  const opening = (places: readonly number[]) =>
    new Set(
      places.filter((n, at) => {
        let words = 0
        const next = places[at + 1] ?? lines.length
        for (let i = n + 1; i < next && words < LEAST_CHAPTER; i++) words += countWords(lines[i])
        return words >= LEAST_CHAPTER
      }),
    )
  const placesNow = () => [...named.values()].flat().sort((a, b) => a - b)
  const below = (n: number) => {
    let next = n + 1
    while (next < lines.length && (!lines[next] || SCENE_RX.test(lines[next]))) next++
    return next
  }
  const [all, opened] = [placesNow(), opening(placesNow())]
  const firstOpened = all.findIndex(n => opened.has(n))
  // "Anna" over "Monday": both name the chapter.
  const haveDays = firstOpened > 0 && below(all[firstOpened - 1]) === all[firstOpened]
  // "Your Anna" under each of her letters
  if (!haveDays) for (const [name, places] of named) if (!places.some(n => opened.has(n))) named.delete(name)
  const places = placesNow()
  const open = opening(places)
  const opens = (n: number) => open.has(n) || (haveDays && open.has(below(n)))
  // Over the first chapter they may stand in a list of persons or of the contents.
  const first = places.findIndex(opens)
  const found = first < 0 ? [] : places.slice(first)
  const distinct = new Set(found.map(n => lines[n].toLowerCase()))
  if (found.length < LEAST_CHAPTERS || distinct.size < LEAST_TELLERS || !found.every(opens)) return NONE
  const names = new Set(found)
  // So have those that are named in capitals.
  counted += [...partNames(lines, names)].filter(n => capsTitle(lines[n])).length
  return counted >= 2 && counted * MOST_IN_ONE > found.length ? NONE : names
}

const LEAST_SPEECHES = 5
/** Under a name in capitals a chapter has more words. */
const MOST_SAID = 60
const MOSTLY = 3 / 4
const IN_CAPITALS = /^\p{Lu}{2}[\p{Lu}\p{M} .’'-]*$/u

/** The names in capitals over what is said in a play or a film, which come again and again and head no chapter. */
export function speakers(lines: readonly string[], named: ReadonlySet<number>): ReadonlySet<number> {
  const standing = lines.flatMap((line, n) =>
    line.length <= LONGEST && IN_CAPITALS.test(line) && !lines[n - 1] && !named.has(n) ? [n] : [],
  )
  const places = new Map<string, { at: number[]; short: number }>()
  for (const [at, n] of standing.entries()) {
    if (hasHeadingForm(lines[n])) continue
    const place = places.get(lines[n]) ?? { at: [], short: 0 }
    places.set(lines[n], place)
    place.at.push(n)
    let words = 0
    const next = standing[at + 1] ?? lines.length
    for (let i = n + 1; i < next && words <= MOST_SAID; i++) words += countWords(lines[i])
    if (words <= MOST_SAID) place.short++
  }
  const areSaid = ({ at, short }: { at: number[]; short: number }) =>
    at.length >= LEAST_SPEECHES && short >= at.length * MOSTLY
  return new Set([...places.values()].filter(areSaid).flatMap(({ at }) => at))
}
