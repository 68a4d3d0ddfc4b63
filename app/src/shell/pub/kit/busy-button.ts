import { btn, h, icon } from '../../kit/elements.ts'

/** Turns its icon and takes no press while its work runs. It is never `disabled`, which would drop the focus. */
export function busyButton(
  classes: string | null,
  iconName: string | null,
  label: string,
  work: () => Promise<unknown>,
  { title, busyLabel = label }: { title?: string; busyLabel?: string } = {},
) {
  const button = btn(classes, iconName, label, press, { title })

  function showBusy(busy: boolean) {
    button.ariaBusy = button.ariaDisabled = busy ? 'true' : null
    const sign = busy ? icon('loader-circle', 'spin') : iconName && icon(iconName)
    button.replaceChildren(sign || '', h('span', busy ? busyLabel : label))
  }
  async function press() {
    if (button.ariaBusy) return
    showBusy(true)
    await work().finally(() => showBusy(false))
  }

  return button
}
