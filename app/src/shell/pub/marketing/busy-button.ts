import { btn, icon } from '../../kit/elements.ts'

/** Turns its icon and takes no press while its work runs. It is never `disabled`, which would drop the focus. */
export function busyButton(iconName: string, label: string, work: () => Promise<unknown>) {
  const button = btn(null, iconName, label, async () => {
    if (button.ariaBusy) return
    showBusy(true)
    await work().finally(() => showBusy(false))
  })

  function showBusy(busy: boolean) {
    button.ariaBusy = button.ariaDisabled = busy ? 'true' : null
    button.firstChild?.replaceWith(busy ? icon('loader-circle', 'spin') : icon(iconName))
  }

  return button
}
