// The Help menu, its how-to and the list of keys.

import { h } from '../../../shell/kit/elements.ts'
import { stepList } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'

const MOD = xa.platform === 'darwin' ? '⌘' : 'Ctrl'

const KEYS = [
  ['Space', 'Play or pause the chapter (in Studio)'],
  ['↑ ↓', 'The sentence before or after'],
  ['Enter', 'Play the selected sentence'],
  [`${MOD} R`, 'Re-record the selected sentence'],
  [`${MOD} J`, 'The next sentence with a problem'],
  [`${MOD} F`, 'Find in the book'],
  ['M', 'Mark the sentence to come back to'],
  [`${MOD} O`, 'New audiobook from a file'],
  [`${MOD} E`, 'Export'],
  [`${MOD} /`, 'This list'],
]

const STEPS = [
  [
    'Bring in a book',
    'New › a file (EPUB, Word, PDF, text), a web page, or pasted text. Check the chapters, then press Make the audiobook.',
  ],
  [
    'Choose who reads it',
    'One narrator, or a full cast where characters get their own voices (the Voices step shows who says what).',
  ],
  [
    'Record and check',
    'Press Record the book; the Record step shows it. After each chapter (or later, if you choose) listen to it and say what was wrong: the fix is used for the rest of the book. Sentences the listen-back doubts are flagged; Studio plays and fixes them.',
  ],
  ['Export', 'Export an M4B or MP3s for the stores, or share it from Publish.'],
] as const

export function showKeys() {
  const caps = (keys: string) => keys.split(' ').map(key => [h('kbd', key), ' '])
  const rows = KEYS.map(([keys, does]) => h('tr', h('th', { scope: 'row' }, caps(keys)), h('td', does)))
  A.modal({
    title: 'Keyboard shortcuts',
    body: h('table.key-table', h('tbody', rows)),
    buttons: [{ label: 'Done', kind: 'primary' }],
  })
}

function howTo() {
  A.modal({
    title: 'How to make an audiobook',
    icon: 'book-audio',
    wide: true,
    body: [
      stepList(STEPS),
      h('small.dim', 'Names said wrong? Add them in Say it right; every sentence with that word is fixed.'),
    ],
    buttons: [{ label: 'Close', kind: 'primary' }],
  })
}

export function helpMenu(event: MouseEvent) {
  A.menu(event, [
    { label: 'How to make an audiobook', icon: 'book-audio', run: howTo },
    { label: 'AI set-up', icon: 'sparkles', run: () => A.shell('ai') },
    { label: 'Keyboard shortcuts', icon: 'list', run: showKeys },
    '-',
    { label: 'Contact support', icon: 'message-circle', run: () => A.try('app.site', 'support') },
    { label: 'Show log folder', icon: 'folder-open', run: () => A.try('app.logs') },
    { label: 'Free up memory', icon: 'memory-stick', run: () => A.try('app.memory') },
  ])
}
