// The three controls that the suite adds to the studio's bar and menu, in the studio's own style.

import { run } from './commands.ts'
import { byId, el, ownButton, strokes, swallow } from './kit.ts'
import { openShare } from './share-sheet.ts'

const ring = (x: number, y: number) => `M${x - 2} ${y}a2 2 0 1 0 4 0a2 2 0 1 0-4 0`
const SHARE_MARK = `${ring(12, 3.5)}${ring(4, 8)}${ring(12, 12.5)}M5.8 7l4.4-2.5M5.8 9l4.4 2.5`

export function addShareButton() {
  if (byId('xt-app-share-btn')) return
  const looks = {
    id: 'xt-app-share-btn',
    class: 'btn btn-xt-ghost btn-sm',
    title: 'A picture of this page, for social media or email',
  }
  byId('xt-mgc-export-wizard')?.before(
    ownButton(looks, openShare, strokes(SHARE_MARK), el('span', {}, 'Post this page')),
  )
}

/** In the suite every book's steps end with Export. */
export function addExportStep() {
  const steps = byId('xt-mgc-workflow')
  if (!steps || byId('xt-app-wf-export')) return
  const part = (name: string, text: string) => el('span', { class: `xt-mgc-workflow__${name}` }, text)
  const step = el(
    'button',
    {
      type: 'button',
      class: 'xt-mgc-workflow__step',
      role: 'tab',
      'aria-selected': 'false',
      title: 'Export: print PDF, images, CBZ, EPUB or a webtoon strip',
    },
    part('num', '4'),
    part('label', 'Export'),
    part('desc', 'Files & print'),
  )
  step.addEventListener('click', () => run('export'))
  steps.append(el('li', { id: 'xt-app-wf-export', class: 'xt-mgc-workflow__item', role: 'presentation' }, step))
}

/** The studio's own options have no way in from its menus. */
export function addStudioOptions() {
  const settings = byId('ps-dc-settings-item')
  if (!settings || byId('xt-app-studio-options')) return
  const item = settings.cloneNode(true) as HTMLElement
  item.id = 'xt-app-studio-options'
  item.title = 'Ask before deleting, tips, the mark on exports and the accent colour'
  item.querySelector('.xt-mgc-studio-more__item-label')?.replaceChildren('Studio options…')
  item.querySelector('.bi')?.setAttribute('class', 'bi bi-gear')
  item.addEventListener('click', event => {
    // The copy carries the marks by which the page would open Project settings.
    swallow(event)
    item.closest('details')?.removeAttribute('open')
    run('studio-options')
  })
  settings.after(item)
}
