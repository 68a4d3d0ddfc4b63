import { btn, h, icon } from '../../../shell/kit/elements.ts'
import { A } from '../kit/lib.ts'
import { overPage } from '../kit/windows.ts'

/** True: Stop lets the import go at once. 'pages': it waits for the page being read, and keeps those before it. */
export type Cancellable = boolean | 'pages'

/** A card over the page that says how far an import has got. Neither Escape nor Back closes it. */
export function busy(text: string, cancellable: Cancellable = false, extra?: { label: string; onClick(): unknown }) {
  const words = h('p', { role: 'status' }, text)
  const stopButton = btn('', null, 'Stop', stop)
  const card = h(
    'div.sheet.waiting-card',
    { role: 'dialog', 'aria-modal': 'true', 'aria-label': text, tabindex: -1 },
    icon('loader-circle', 'lg spin'),
    words,
    h('div.line-up', extra && btn('', null, extra.label, () => extra.onClick()), cancellable && stopButton),
  )
  const takeAway = overPage(card, () => {}, true)
  const stopHearing = A.on('notice', notice => {
    if (notice.kind === 'import' && notice.text) words.textContent = notice.text
  })
  card.focus()

  const handle = {
    /** Stop was pressed: whatever became of the page being read is no failure to show. */
    stopped: false,
    /** Stop has closed the card: nothing is to follow from the answer. */
    letGo: false,
    close() {
      stopHearing()
      takeAway()
    },
  }

  function stop() {
    handle.stopped = true
    A.call('import.cancel').catch(() => {})
    if (cancellable === 'pages') {
      card.focus()
      stopButton.disabled = true
      stopButton.textContent = 'Stopping…'
      words.textContent = 'Stopping after this page…'
      return
    }
    handle.letGo = true
    handle.close()
  }

  return handle
}
