// A chapter's earlier texts, and the way back to one.

import { countWords } from '../../../src/common/language/every-script.ts'
import { $, call } from './calls.ts'

interface Revision {
  content: string
  /** Missing in those of older copies of the site. */
  at?: number
}

const OPENING = 120

const nameOf = ({ content, at }: Revision) =>
  [
    at && new Date(at).toLocaleString('en', { dateStyle: 'long', timeStyle: 'short' }),
    `${countWords(content).toLocaleString('en')} words`,
  ]
    .filter(Boolean)
    .join(' · ')

/** `bring` is given the text that was chosen. The list may come when the chapter is no longer wanted. */
export async function showRevisions(chapter_id: number, isWanted: () => boolean, bring: (content: string) => void) {
  const answer = await call('chapters', { action: 'revisions', chapter_id })
  if (!isWanted()) return
  const dialog = $<HTMLDialogElement>('revisionList')
  const rows = (answer.revisions as Revision[]).map(revision => {
    const button = document.createElement('button')
    button.className = 'v3-btn v3-btn--ghost'
    button.textContent = nameOf(revision)
    button.addEventListener('click', () => {
      dialog.close()
      bring(revision.content)
    })
    const opening = document.createElement('p')
    opening.textContent = revision.content.trim().slice(0, OPENING)
    const row = document.createElement('li')
    row.append(button, opening)
    return row
  })
  $('noRevisions').hidden = rows.length > 0
  dialog.querySelector('ol')!.replaceChildren(...rows)
  dialog.showModal()
}
