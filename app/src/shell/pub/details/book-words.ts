// The words about the book and its author, each with its draft.

import { btn, type Child, h } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'
import { chips } from '../kit/chips.ts'
import { type DraftOptions, draft, hasWriter, needWriter } from '../kit/draft.ts'
import { type Field, type FieldOptions, field, group } from '../kit/fields.ts'
import { candidates, subjects } from './subjects.ts'

const MOST_KEYWORDS = 14

type Drafting = ReturnType<typeof draft>

/** A box with a draft button in its label's line, and the draft's box under it. */
function drafted(
  desk: Desk,
  label: string,
  key: 'premise' | 'blurb' | 'short' | 'tagline' | 'bio',
  box: FieldOptions<string>,
  asking: Omit<DraftOptions, 'kind'> = {},
) {
  const take = (text: string) => made.setValue(text)
  const drafting = draft(desk, { kind: key, text: take, options: take, ...asking })
  const made: Field = field(desk, label, key, { ...box, tool: drafting.button })
  return { ...drafting, input: made.input, elements: [made, drafting.box] }
}

const listField = (label: string, tools: Child, ...children: Child[]) =>
  h('div.field', { role: 'group', 'aria-label': label }, h('div.pub-label', h('b', label), tools), children)

function keywordsField(desk: Desk) {
  const list = chips(() => desk.rec.keywords, {
    max: MOST_KEYWORDS,
    label: 'Add a keyword',
    placeholder: 'Add a phrase a reader would search for',
    put: keywords => desk.set({ keywords }),
  })
  function take(phrase: string) {
    if (desk.rec.keywords.length < MOST_KEYWORDS) return list.add(phrase)
    QF.toast('That is all a title can hold: remove one first.')
    return false
  }
  const drafting = draft(desk, {
    kind: 'keywords',
    label: 'Suggest keywords',
    pickTitle: 'Press the ones that fit',
    options: take,
  })
  const note =
    'Phrases a reader types into a store’s search. Amazon takes seven; other stores take more or fewer, and each checklist fits them.'
  return {
    ...drafting,
    elements: [listField('Keywords', drafting.button, list, h('small.pub-note', note)), drafting.box],
  }
}

function subjectsField(desk: Desk, genreField: Field) {
  const { list, add, choose } = subjects(desk)
  const drafting = draft(desk, {
    kind: 'categories',
    label: 'Have the AI choose',
    pickTitle: 'The AI’s choice: press the ones to keep',
    extra: () => ({ candidates: candidates(desk) }),
    options: add,
    got(answer) {
      const genre = answer.options && answer.genre
      if (!genre || desk.rec.genre || genreField.input.value.trim()) return
      genreField.setValue(genre)
      QF.toast(`Genre filled in as “${genre}”. Change it if that is not right.`)
    },
  })
  const tools = [btn('sm quiet', 'tag', 'Choose', choose), drafting.button]
  return { ...drafting, elements: [listField('Subjects', tools, list), drafting.box] }
}

async function draftWhatIsEmpty(desk: Desk, empty: (Drafting | false)[], premiseBox: HTMLElement) {
  const due = empty.filter((one): one is Drafting => !!one && !one.isBusy())
  if (!due.length) return QF.toast('Nothing here is empty. Use “Draft with AI” beside any you want redone.')
  const { premise, blurb, short, parts, manuscript } = desk.rec
  if (!premise && !blurb && !short && !parts.book && !manuscript.file) {
    QF.toast('Say what the book is about first: a few lines are enough.')
    return premiseBox.focus()
  }
  if (!(await hasWriter())) return needWriter(desk)
  // A second press of a busy one would stop them all.
  for (const one of due) if (!one.isBusy()) one.button.click()
  QF.toast(
    due.length === 1
      ? 'The AI is drafting it. Read it, then keep it or not.'
      : `The AI is drafting ${due.length} of them, one after another. Read each, then keep it or not.`,
  )
}

export function wordsAboutTheBook(desk: Desk, genreField: Field) {
  const premise = drafted(
    desk,
    'What it is about, in your own words',
    'premise',
    {
      area: true,
      rows: 3,
      max: 3000,
      placeholder:
        'Who the story follows, what they want, what stands in the way. Notes are fine: readers never see this box.',
      note: 'The AI reads this (and how the book opens) when it drafts the rest.',
    },
    { label: 'Read my book and say', title: 'The AI reads how the book opens and says what it is about' },
  )
  // A comic has no text that could be read.
  premise.button.hidden = !desk.rec.parts.book && !desk.rec.manuscript.file
  const blurb = drafted(desk, 'Description', 'blurb', {
    area: true,
    rows: 9,
    max: 4000,
    placeholder:
      'The words on the back of the book and on its store page. Three short paragraphs: a hook, who and what is at stake, and a reason to read on.',
    note: 'A blank line starts a new paragraph. *Stars* make italics and **two stars** bold where a store allows them.',
  })
  const short = drafted(desk, 'In a sentence or two', 'short', {
    area: true,
    rows: 2,
    max: 350,
    placeholder: 'For lists and shared pages, where only a line or two shows.',
  })
  const tagline = drafted(
    desk,
    'Tagline',
    'tagline',
    { max: 120, placeholder: 'A line for the cover and for ads' },
    { pickTitle: 'Choose a tagline', single: true },
  )
  const boxes = [premise, blurb, short, tagline]
  const keywords = keywordsField(desk)
  const categories = subjectsField(desk, genreField)

  const empty = () => [
    ...boxes.map(one => !one.input.value.trim() && one),
    desk.rec.keywords.length < 3 && keywords,
    !desk.rec.categories.length && categories,
  ]
  const all = h(
    'div.pub-buttons',
    btn(null, 'sparkles', 'Draft what is empty', () => draftWhatIsEmpty(desk, empty(), premise.input), {
      title: 'The writer on this computer drafts each empty box; nothing is kept until you say',
    }),
    h(
      'small.pub-note',
      'Drafts the description, the short line, the tagline, keywords and subjects that are still empty.',
    ),
  )
  return [
    group(
      'What it is about',
      null,
      all,
      boxes.map(one => one.elements),
    ),
    group('How readers find it', null, keywords.elements, categories.elements),
  ]
}

export const wordsAboutTheAuthor = (desk: Desk) =>
  group(
    'The author',
    'Kept with this title, so each pen name can have its own.',
    field(desk, 'A few facts about you', 'bioNotes', {
      area: true,
      rows: 3,
      max: 2000,
      placeholder: 'Where you live, what you write, anything you would like readers to know. Notes are fine.',
    }),
    drafted(
      desk,
      'Author bio',
      'bio',
      { area: true, max: 2000, placeholder: 'A short paragraph about the author, in the third person.' },
      { label: 'Write it from my facts', title: 'The AI turns your facts into a bio and adds nothing of its own' },
    ).elements,
  )
