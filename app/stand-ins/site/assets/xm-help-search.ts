// The manga pages' help search. This copy finds only things that the desktop app can do.

import { button, make } from '../../../src/write/page.ts'
import { suite } from './manga-suite.ts'

const TOPICS = {
  keys: 'Keyboard shortcuts',
  export: 'Export a page',
  share: 'Share a page',
  'open-file': 'Open a manga file',
  'exports-folder': 'Find my exports',
  'local-ai': 'Set up the AI',
  report: 'Report a problem',
}

const search = make('input', { type: 'search', 'aria-label': 'Search help', placeholder: 'Search help' })
const topics = Object.entries(TOPICS).map(([action, label]) =>
  button(label, {}, () => {
    dialog.close()
    suite?.helpAction(action)
  }),
)
const dialog = make('dialog', { id: 'xmhs', 'aria-label': 'Help' }, search, ...topics)

search.addEventListener('input', () => {
  for (const topic of topics) topic.hidden = !topic.textContent?.toLowerCase().includes(search.value.toLowerCase())
})

const root = document.documentElement
document.body.append(dialog)
document.addEventListener('xm:help-search-open', () => dialog.showModal())
root.setAttribute('data-xmhs-ready', '1')
if (root.hasAttribute('data-xmhs-pending')) dialog.showModal()
root.removeAttribute('data-xmhs-pending')
