// Prepare: a draft cleaned for listening, and the person's edits of it.

import { PersonError } from '../../../common/errors.ts'
import { bookLanguage } from '../../../common/language/book-language.ts'
import { filled, phrasesIn } from '../../../common/language/book-phrases.ts'
import { clamp, recordOf, stringOf } from '../../../common/values.ts'
import { numberGaps, RULES, type RuleId } from '../../book/cleanup/index.ts'
import { hasPages } from '../../book/import/kinds.ts'
import { words } from '../../book/speech/segment.ts'
import { cleanChapters } from '../apart.ts'
import { checked, finite, newText, placeIn, textsOf, textUpTo } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { Cleaned, Draft, RawChapter } from '../long-jobs.ts'
import type { PrepareView } from '../types.ts'
import { LONGEST_TITLE } from './edits.ts'
import { isWorkedOn } from './prepared-work.ts'

const PREVIEW = 600
const SAMPLES = 5
export const DRAFT_GONE = 'That import is no longer open.'

export const rulesIn = (value: unknown) => (Array.isArray(value) ? textsOf(value) : null)

/** The chapters as Prepare counts them, each with its place among the raw ones. */
export const shownChapters = ({ raw, cleaned }: Draft) =>
  raw.flatMap((chapter, at) => (/\S/.test(cleaned[at].text) ? { ...chapter, ...cleaned[at], at } : []))

/** One request at a time works on a draft. */
export const withDraft = <Made>(studio: StudioCore, id: unknown, gone: string, work: (draft: Draft) => Promise<Made>) =>
  studio.inTurn(`draft ${stringOf(id)}`, () => {
    const draft = studio.drafts.get(stringOf(id))
    if (!draft) throw new PersonError(gone)
    draft.usedAt = Date.now()
    return work(draft)
  })

/** Taken off before the chapters were looked for: no tick brings it back, so its rules always apply. */
const alwaysRemoved = ({ stripped, pictures, pictureSamples }: Draft) =>
  (
    [
      { rule: 'boilerplate', count: stripped, samples: ['Project Gutenberg licence'] },
      { rule: 'illustrations', count: pictures, samples: pictureSamples },
    ] as const
  ).filter(({ count }) => count)

function withAlwaysRemoved(draft: Draft): Draft {
  const always = alwaysRemoved(draft).map(({ rule }) => rule)
  return draft.rules ? { ...draft, rules: [...new Set([...draft.rules, ...always])] } : draft
}

/** The draft `asked` with its chapters cleaned; what `before` cleaned already in the same way is taken from there. */
export async function cleanedAnew(asked: Draft, before?: Draft): Promise<Draft> {
  const next = withAlwaysRemoved(asked)
  const alike = before && JSON.stringify(before.rules) === JSON.stringify(next.rules)
  const known = new Map(alike ? before.raw.map((chapter, n) => [chapter.text, { chapter, n }]) : [])
  const kept = next.raw.map(({ title, text, edited }): Cleaned | undefined => {
    const was = known.get(text)
    if (was?.chapter.title === title && was.chapter.edited === edited) return before?.cleaned[was.n]
    return edited ? { text, words: words(text), changes: [] } : undefined
  })
  const fresh = await cleanChapters(
    next.raw.filter((_, n) => !kept[n]),
    next.rules,
    hasPages(next.source),
  )
  let taken = 0
  return { ...next, cleaned: kept.map(cleaned => cleaned ?? fresh[taken++]) }
}

function changesOf(draft: Draft) {
  const totals = new Map<RuleId, PrepareView['changes'][number]>()
  const totalOf = (rule: RuleId) => {
    const total = totals.get(rule) ?? { rule, label: RULES.find(({ id }) => id === rule)!.label, count: 0, samples: [] }
    totals.set(rule, total)
    return total
  }
  for (const { rule, count, samples } of draft.cleaned.flatMap(({ changes }) => changes)) {
    const total = totalOf(rule)
    total.count += count
    total.samples = [...total.samples, ...samples].slice(0, SAMPLES)
  }
  for (const { rule, count, samples } of alwaysRemoved(draft)) {
    const total = totalOf(rule)
    total.count += count
    total.samples = [...samples, ...total.samples].slice(0, SAMPLES)
    total.fixed = true
  }
  return [...totals.values()]
}

/** A chapter that was joined to the one before it is not missing. */
const titlesIn = ({ title, joined = [] }: RawChapter) => [title, ...joined]

/** Keeps a draft and answers it as Prepare shows it. */
export function keepDraft(studio: StudioCore, draft: Draft): PrepareView {
  studio.drafts.set(draft.id, draft)
  const { id, title, author, sayTitles = true, notices, rules, warnings, source } = draft
  const shown = shownChapters(draft)
  const chapters = shown.map(({ title, words, text, skip = false, notice = false, aside = false }, i) => ({
    i,
    title,
    words,
    preview: text.slice(0, PREVIEW),
    skip,
    notice,
    aside,
  }))
  const gaps = numberGaps(shown.filter(({ notice, aside }) => !notice && !aside).flatMap(titlesIn))
  const changes = changesOf(draft)
  return {
    draftId: id,
    title,
    author,
    chapters,
    sayTitles,
    notices,
    gaps,
    changes,
    allRules: RULES,
    rules,
    warnings,
    source,
    workedOn: isWorkedOn(draft),
  }
}

export const cleanDraft = (studio: StudioCore, id: unknown, rules?: unknown) =>
  withDraft(studio, id, 'That import is no longer open. Import it again.', async draft =>
    keepDraft(studio, await cleanedAnew({ ...draft, rules: rulesIn(rules) }, draft)),
  )

export function draftChapterText(studio: StudioCore, id: unknown, i: unknown) {
  const draft = studio.drafts.get(stringOf(id))
  const shown = draft ? shownChapters(draft) : []
  return shown[placeIn(i, shown.length)]?.text ?? ''
}

/** Cuts a text in two at the start of the line that holds a position; null when one side would be empty. */
export function splitAt(text: string, position: number) {
  const at = clamp(Math.trunc(position), 0, text.length)
  const start = at && text.lastIndexOf('\n', at - 1) + 1
  const [first, second] = [text.slice(0, start).trim(), text.slice(start).trim()]
  if (!first || !second) return null
  const line = second.split('\n', 1)[0].trim()
  const isTitle = line.length <= 80 && !/[.!?,;:]["”’')\]]?$/.test(line)
  return { first, second, title: isTitle ? line.replace(/^[#\s]+/, '') : '' }
}

type Edit = Record<string, unknown>
type Shown = ReturnType<typeof shownChapters>

/** The raw chapters, with `skip` set anew wherever `wanted` has an answer for a shown one. */
function skipping({ raw }: Draft, shown: Shown, wanted: (i: number) => boolean | undefined) {
  const skips = new Map(shown.map(({ at }, i) => [at, wanted(i)]))
  return raw.map((chapter, at) => ({ ...chapter, skip: skips.get(at) ?? chapter.skip }))
}

/** The raw chapters after an edit that names one. */
function chapterEdit(draft: Draft, shown: Shown, edit: Edit): RawChapter[] {
  const i = placeIn(edit.i, shown.length)
  if (i < 0) throw new PersonError('That chapter is no longer there.')
  const { raw } = draft
  const { at, title, text, was = text, skip, joined = [] } = shown[i]
  const changed = (change: Partial<RawChapter>) => raw.with(at, { ...raw[at], ...change })
  switch (edit.type) {
    case 'rename':
      return changed({ title: stringOf(edit.title).slice(0, LONGEST_TITLE) || title })
    case 'skip':
      return changed({ skip: !!edit.on })
    case 'skipBefore':
      return skipping(draft, shown, n => (n > i && shown[n].aside ? undefined : n < i))
    case 'remove':
      return raw.toSpliced(at, 1)
    case 'text':
      return changed({ text: newText(edit.text), edited: true, was, written: raw[at].written ?? raw[at].text })
    case 'merge': {
      const next = shown.at(i + 1)
      if (!next) throw new PersonError('There is no next chapter to join.')
      const both = { title, text: `${text}\n\n${next.text}`, skip: skip && next.skip, edited: true, was: null }
      return raw.toSpliced(at, next.at - at + 1, { ...both, joined: [...joined, ...titlesIn(next)] })
    }
    case 'split': {
      const cut = splitAt(typeof edit.text === 'string' ? edit.text : text, finite(edit.at) ?? 0)
      if (!cut)
        throw new PersonError('Put the cursor where the new chapter should start, not at the very start or end.')
      const { chapter } = phrasesIn(bookLanguage(shown.map(({ text }) => text)))
      const name = cut.title || filled(chapter, { n: i + 2 })
      const second = { title: name, text: cut.second, skip, edited: true, was: null }
      return raw.toSpliced(at, 1, { title, text: cut.first, skip, edited: true, was: null, joined }, second)
    }
    default:
      return raw
  }
}

/** What an edit changes; the draft itself stays as it is until all of it went well. */
function changeBy(draft: Draft, edit: Edit): Partial<Draft> {
  const shown = shownChapters(draft)
  switch (edit.type) {
    case 'meta':
      return checked(edit, { title: textUpTo(LONGEST_TITLE), author: textUpTo(LONGEST_TITLE) })
    case 'titles':
      return { sayTitles: !!edit.on }
    case 'skipAll':
      // "Record all" is on: it means the story. A title page or a list comes in with its own tick.
      return { raw: draft.raw.map(chapter => (edit.on && chapter.aside ? chapter : { ...chapter, skip: !edit.on })) }
    case 'skipRange': {
      const ends = [edit.from, edit.to].map(end => finite(end) ?? Number.NaN)
      const isIn = (i: number) => i >= Math.min(...ends) && i <= Math.max(...ends)
      return { raw: skipping(draft, shown, i => (isIn(i) ? !!edit.on : undefined)) }
    }
    default:
      return { raw: chapterEdit(draft, shown, edit) }
  }
}

export const editDraft = (studio: StudioCore, id: unknown, asked: unknown) =>
  withDraft(studio, id, DRAFT_GONE, async draft => {
    const edit = recordOf(asked)
    // The page also sends the names as they are, to keep them.
    const edited = edit.type === 'meta' ? draft.edited : true
    return keepDraft(studio, await cleanedAnew({ ...draft, ...changeBy(draft, edit), edited }, draft))
  })

export function dropDraft(studio: StudioCore, id: unknown) {
  studio.drafts.delete(stringOf(id))
}
