// The windows in which the person says where the book is.

import { h } from '../../../shell/kit/elements.ts'
import type { DraftSource } from '../../studio/types.ts'
import { choice, field, fold } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { onEnter } from '../kit/windows.ts'
import { MOST_CHAPTERS, pageLimit, USUAL_PAGES } from './library-words.ts'

export type SourceKind = 'file' | 'url' | 'paste' | 'text'

const SOURCES = [
  { kind: 'file', icon: 'file-up', title: 'A file', line: 'EPUB, Word, PDF, text, HTML, RTF or FB2' },
  { kind: 'url', icon: 'globe', title: 'A web page', line: 'A story online, following “Next” links' },
  { kind: 'paste', icon: 'clipboard-paste', title: 'Paste text', line: 'A chapter or a whole book' },
] as const

export function sourceCards(choose: (kind: SourceKind) => unknown) {
  const line = A.state.account.signedIn ? 'A book you wrote in Write' : 'Sign in to bring in your books'
  const all = [...SOURCES, { kind: 'text', icon: 'book-open', title: A.names.fromText, line } as const]
  return h(
    'div.choices.sources',
    all.map(source => choice(source, () => choose(source.kind))),
  )
}

export function askKind() {
  const body = h('div')
  return A.modal<SourceKind>({
    title: 'New audiobook',
    icon: 'plus',
    wide: true,
    body,
    onMount(_root, close) {
      body.append(sourceCards(close))
      body.querySelector('button')?.focus()
    },
  })
}

/** Says what is missing while a field is blank, and puts the keyboard there. */
const filled = (input: HTMLInputElement | HTMLTextAreaElement, otherwise: string) => () => {
  if (input.value.trim()) return true
  A.toast(otherwise)
  input.focus()
  return false
}

const whichSites = () =>
  fold('Which sites work?', [
    h(
      'small.dim',
      'Royal Road, Wattpad, FanFiction, Archive of Our Own, WebNovel, Wuxiaworld, story blogs on WordPress and Blogger, story forums with threadmarks, Project Gutenberg, and most novel sites. From a contents page the chapters are read in order; from a chapter, each “Next” link is followed. One page at a time with a short pause, as a reader would.',
    ),
    h(
      'small.dim',
      'Some sites turn apps away (they ask “are you a person?”). The app says so, and doesn’t try to get round it. For those, Open in a reading window: you go to each chapter yourself and press Add. Or copy the text from your browser and use Paste text.',
    ),
  ])

export function askAddress(given = '') {
  const address = h('input', {
    type: 'text',
    inputmode: 'url',
    spellcheck: 'false',
    placeholder: 'https://…',
    value: given,
  })
  const limit = h('input.count-field', {
    type: 'number',
    min: 1,
    max: MOST_CHAPTERS,
    value: USUAL_PAGES,
    'aria-label': 'Most chapters to read',
  })
  const follow = h('input', { type: 'checkbox', checked: true, onchange: () => (limit.disabled = !follow.checked) })
  const source = (): DraftSource => ({
    kind: 'url',
    url: address.value.trim(),
    follow: follow.checked,
    maxPages: pageLimit(limit.value),
  })
  return A.modal<DraftSource>({
    title: 'Import a web page',
    icon: 'globe',
    sticky: true,
    class: 'web-page',
    body: [
      field('Address of a chapter, or of the book’s contents page', address),
      h('div.line-up.read-on', h('label.tick', follow, 'Read the chapters after it, up to'), limit, 'chapters'),
      whichSites(),
      h(
        'small.dim',
        'Only bring in stories you have the right to record: your own, public-domain books, or with the author’s permission.',
      ),
    ],
    buttons: [
      { label: 'Cancel' },
      { label: 'Open in a reading window', value: () => ({ kind: 'browse', url: address.value.trim() }) },
      {
        label: 'Read it',
        kind: 'primary',
        value: source,
        check: filled(address, 'Type or paste the page’s address first.'),
      },
    ],
    onMount: (_root, close) => onEnter(address, () => address.value.trim() && close(source())),
  })
}

export function askText() {
  const title = h('input', { type: 'text', placeholder: 'Untitled' })
  const text = h('textarea.pasted', {
    rows: 14,
    autofocus: true,
    spellcheck: 'false',
    placeholder: 'Paste a chapter or a whole book. Lines like “Chapter 1” or “# Title” start new chapters.',
  })
  return A.modal<{ text: string; title: string }>({
    title: 'Paste text',
    icon: 'clipboard-paste',
    wide: true,
    sticky: true,
    body: [field('Title', title), field('Text', text)],
    buttons: [
      { label: 'Cancel' },
      {
        label: 'Continue',
        kind: 'primary',
        check: filled(text, 'Paste some text first.'),
        value: () => ({ text: text.value, title: title.value.trim() }),
      },
    ],
  })
}
