// Whatever would open a dialog of the engine's own: nobody sees it, and the page would wait behind it for ever.

/** By interface: its members, and the error that a person's "no" gives. */
const REFUSED: [kind: string, members: string[], error: string][] = [
  ['CredentialsContainer', ['get', 'create', 'store'], 'NotAllowedError'],
  ['MediaDevices', ['getDisplayMedia'], 'NotAllowedError'],
  ['USB', ['requestDevice'], 'NotFoundError'],
  ['Serial', ['requestPort'], 'NotFoundError'],
  ['HID', ['requestDevice'], 'NotAllowedError'],
  ['Bluetooth', ['requestDevice'], 'NotFoundError'],
]

/** Without them, pages use a file field or a download, which the suite shows. */
const TAKEN_AWAY = ['showOpenFilePicker', 'showSaveFilePicker', 'showDirectoryPicker']

export function refuseUnseen() {
  for (const name of TAKEN_AWAY) Reflect.deleteProperty(window, name)
  for (const [kind, members, error] of REFUSED) {
    // Pages that are no secure context lack most of them.
    const prototype: object | undefined = Reflect.get(window, kind)?.prototype
    if (!prototype) continue
    for (const member of members)
      Reflect.set(prototype, member, () => Promise.reject(new DOMException('This is not allowed here.', error)))
  }
}
