// The left side: the words of the cover, and what it should look like. Built once, so that typing is never disturbed.

import type { CoverDoc } from '../../../../main/covers/types.ts'
import { type AnyDesign, QFCover } from '../../../covers/classic/index.ts'
import { QFTitleArt } from '../../../covers/title-art/index.ts'
import { type Child, h, icon } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import { genreList, link, tip } from '../controls.ts'
import { NO_TITLE } from '../pictures.ts'
import { rememberAuthor } from '../services.ts'
import { suggestPicture, suggestTaglines } from './suggestions.ts'
import type { Editor, WordsKey, WordsPanel } from './types.ts'

interface Field {
  label: string
  placeholder?: string
  /**
   * Becomes the input's maxlength, which limits typing but not text that code puts in.
   */
  longest: number
  rows?: number
  /** Only the AI reads it. */
  offCover?: true
}

/**
 * Only the subtitle has no placeholder here; field() then falls back on usualSubtitle.
 */
const FIELDS: Record<WordsKey, Field> = {
  title: { label: 'Title', placeholder: 'The title of your book', longest: 200 },
  subtitle: { label: 'Subtitle', longest: 200 },
  author: { label: 'Author', placeholder: 'Your name as it should appear', longest: 120 },
  narrator: { label: 'Narrator', placeholder: 'On the audiobook cover only', longest: 120 },
  tagline: { label: 'Tagline', placeholder: 'One line that makes a reader pick it up', longest: 240 },
  series: { label: 'Series', placeholder: 'Book One of the Ember Cycle', longest: 120 },
  about: {
    label: 'About the book',
    placeholder: 'A few lines about the story help the AI choose a picture.',
    longest: 3000,
    rows: 3,
    offCover: true,
  },
  artNote: {
    label: 'Artwork',
    placeholder: 'What should the picture show? Leave empty and the AI decides.',
    longest: 1500,
    rows: 3,
    offCover: true,
  },
  textNote: {
    label: 'Lettering',
    placeholder: 'Any wishes? Elegant gold script, title at the bottom…',
    longest: 600,
    offCover: true,
  },
}

const SHORTER = { novella: 'A Novella', story: 'A Story' }

/**
 * The form matters only where the genre says 'A Novel': with the form novella that becomes 'A
 * Novella', while any other genre subtitle stays as it is.
 */
export function usualSubtitle({ genre, form }: Pick<CoverDoc, 'genre' | 'form'>) {
  const { subtitle } = QFCover.genre(genre)
  return form && subtitle === 'A Novel' ? SHORTER[form] : subtitle
}

/** What was changed by hand on a line of the title stays with the words that it was changed for. */
function keepToWords(doc: CoverDoc) {
  // Has to run while the project still holds the old words. The design in use and the kept ones
  // are both converted; those of another kind than 'art' pass through unchanged.
  const kept = (design: AnyDesign) => (design.kind === 'art' ? QFTitleArt.beforeNewWords(design, doc) : design)
  doc.design &&= kept(doc.design)
  doc.designs = doc.designs.map(kept)
}

export function wordsPanel(E: Editor, root: HTMLElement): WordsPanel {
  // Filled by field() and read by putTextsBack and focusField, so a field that isn't built through
  // field() is unknown to both.
  const inputs = new Map<WordsKey, HTMLInputElement | HTMLTextAreaElement>()
  const idea = h('p.cover-idea')
  const untitled = h('div.cover-notes', { hidden: true }, tip('triangle-alert', NO_TITLE))

  // putTextsBack fills the box and also hides the idea line, as the artwork note is no longer
  // empty. The commit takes its step at once.
  function takeIdea() {
    E.doc.artNote = E.doc.artIdea
    putTextsBack()
    E.commit(true)
    focusField('artNote')
  }

  // The line shows only while there is an idea and the artwork box is blank; spaces alone count as
  // blank.
  function paintIdea() {
    const { artIdea, artNote } = E.doc
    const change = link('Change it', takeIdea, { title: 'Put this in the box so you can change it' })
    idea.hidden = !artIdea || artNote.trim() !== ''
    idea.replaceChildren(`The AI pictured: ${artIdea} `, change)
  }

  function typed(key: WordsKey, text: string) {
    const { doc } = E
    // Before the new text is stored, because keepToWords reads the old words from the project.
    if (key === 'title' || key === 'series') keepToWords(doc)
    doc[key] = text
    if (key === 'about') doc.aboutFrom = ''
    if (key === 'author' && text.trim()) rememberAuthor(text.trim())
    if (key === 'artNote') paintIdea()
    // Typing into a field whose line was hidden on a design with blocks brings that line back.
    // Emptying the field gives an empty list, so nothing is unhidden.
    const lines = text && doc.design && doc.design.kind !== 'art' ? doc.design.blocks : []
    const hidden = lines.filter(line => line.hidden && line.role === key)
    for (const line of hidden) line.hidden = false
    if (hidden.length) E.paintSide()
    // Without an argument the step waits for a rest, and each further key starts that wait again,
    // so a run of typing makes one Undo step.
    E.commit()
    // The two notes for artwork and lettering ask for no redraw; the text about the book does,
    // although it is marked offCover.
    if (!FIELDS[key].offCover || key === 'about') E.soon()
    if (key === 'title') E.paintActions()
  }

  function field(key: WordsKey, beside?: Child) {
    const { label, placeholder = usualSubtitle(E.doc), longest, rows } = FIELDS[key]
    const id = `cover-${key}`
    const attrs = { id, placeholder, maxlength: longest, spellcheck: 'true', autocomplete: 'off' }
    const input = rows ? h('textarea', { ...attrs, rows }) : h('input', { ...attrs, type: 'text' })
    input.addEventListener('input', () => typed(key, input.value))
    inputs.set(key, input)
    return h('div.field', h('div.cover-field-head', h('label', { for: id }, label), beside), input)
  }

  // The button goes to the suggester, which spins its icon, marks it busy against a second press,
  // and may open a menu at it.
  function wand(name: string, suggest: (E: Editor, wand: HTMLElement) => unknown) {
    const button: HTMLElement = QF.iconBtn('wand-sparkles', name, () => suggest(E, button))
    return button
  }

  function chooseGenre(id: string) {
    E.doc.genre = id
    E.commit(true)
    E.repaint()
    E.paintSide()
  }

  const genre = genreList(E.doc.genre, chooseGenre, { id: 'cover-genre' })

  function putTextsBack() {
    // Writes only where the text differs, since setting a value can move the caret of someone who
    // is typing.
    for (const [key, input] of inputs) if (input.value !== E.doc[key]) input.value = E.doc[key]
    genre.list.value = E.doc.genre
    paintIdea()
  }

  // The side panel and the fold are opened first, because a field inside closed details can't take
  // the focus; the series field is one such.
  function focusField(name: string, { select = false } = {}) {
    const input = [...inputs].find(([key]) => key === name)?.[1]
    if (!input) return
    E.showSide('words')
    input.closest('details')?.setAttribute('open', '')
    input.focus()
    if (select) input.select()
  }

  function noteUntitled() {
    // With no vector lettering on the screen, lettering is null and the note stays hidden.
    const hidden = !E.lettering?.untitled
    if (untitled.hidden !== hidden) untitled.hidden = hidden
  }

  root.append(
    h('h2', 'The words'),
    field('title'),
    untitled,
    field('subtitle'),
    field('author'),
    field('narrator'),
    field('tagline', wand('Suggest taglines', suggestTaglines)),
    h(
      'details.cover-fold',
      h('summary', icon('chevron-right', 'sm'), 'Series and what the book is about'),
      field('series'),
      field('about'),
    ),
    h('h2', 'The look'),
    h('div.field', h('label', { for: genre.list.id }, 'Genre'), genre),
    field('artNote', wand('Suggest a picture from the title and the story', suggestPicture)),
    idea,
    field('textNote'),
  )
  // The inputs are created empty, so this first call gives them the project's text and sets the
  // idea line.
  putTextsBack()

  return { putTextsBack, focusField, noteUntitled }
}
