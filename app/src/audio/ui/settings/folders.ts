// The Folders tab: where audiobooks and exports are kept.

import { add, btn, h } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'
import { row } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { absCard } from './audiobook-server.ts'
import { saved } from './saved.ts'
import { booksStay } from './settings-words.ts'

const FOLDERS = [
  {
    name: 'Audiobook projects',
    setting: 'projectsDir',
    shown: 'projectsDir',
    hint: 'Text, cast and every take. A change applies after the app restarts; move the folders yourself.',
    done: 'new folder for audiobooks; it is used after the app restarts',
  },
  { name: 'Exports', setting: 'exportDir', shown: 'exportsDir', hint: '', done: 'exports go to the new folder' },
] as const

type Folder = (typeof FOLDERS)[number]

async function mayLeaveBooks() {
  const { length } = await A.call('project.list').catch(() => [])
  return !length || A.confirm('Use this folder for audiobooks?', booksStay(length), 'Use this folder')
}

async function change({ setting, done }: Folder, list: HTMLElement) {
  const folder = await A.try('app.pickFolder')
  if (!folder || (setting === 'projectsDir' && !(await mayLeaveBooks()))) return
  if (!(await A.try('app.prefs', { [setting]: folder }))) return
  saved(done, 'folders')
  fill(list).catch(A.showFailure)
}

async function fill(list: HTMLElement) {
  const info = await A.call('app.info')
  A.state.info = info
  const folderRow = (folder: Folder) => {
    const path = info[folder.shown]
    const line = row(
      folder.name,
      [h('code.selectable', path), folder.hint && h('small.dim', folder.hint)],
      btn('', 'folder-open', 'Open', () => A.try('app.openPath', path)),
      btn('', null, 'Change…', () => change(folder, list)),
    )
    line.setAttribute('role', 'group')
    line.setAttribute('aria-label', folder.name)
    return line
  }
  redraw(list, () => FOLDERS.map(folderRow))
}

export async function folders(body: HTMLElement) {
  const [list, server] = [h('div.rows'), h('div.panel.stack')]
  await fill(list)
  add(body, [list, h('h2', 'Audiobookshelf'), server])
  await absCard(server)
}
