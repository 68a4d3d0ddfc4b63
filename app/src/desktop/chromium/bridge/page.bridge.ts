/*
 * Wraps the page's clipboard, notification and focus functions and defines the bridge's objects on
 * `window`. Nothing but `refuseUnseen` happens until `awaitHello` delivers a node; the membrane
 * built on it then calls back with a name and its members. One nameless set carries the `PageHelp`
 * functions that the three watchers call from their wrappers; the others become properties of
 * `window`.
 */
import { deeplyFrozen } from './frozen.ts'
import { awaitHello, createMembrane } from './membrane.ts'
import type { PageHelp } from './messages.ts'
import { refuseUnseen } from './unseen.ts'

// Runs beside the page's own scripts, before them: puts what the bridge exposes on the page's global, and hands what the
// page copies and its notifications to the other side.

const { defineProperty } = Object

function watchClipboard({ copied }: PageHelp) {
  const { clipboard } = navigator
  // Pages outside a secure context have no `navigator.clipboard`.
  if (!clipboard) return
  const prototype = Object.getPrototypeOf(clipboard) as Clipboard
  const { writeText, write } = prototype
  prototype.writeText = async function (text) {
    // Awaited first: a write that the engine refuses rejects here as the page expects, and
    // `copied` isn't called.
    await writeText.call(this, text)
    copied(String(text), '')
  }
  prototype.write = async function (items) {
    await write.call(this, items)
    const text = async (type: string) => {
      // The first item that offers the type counts; a type that none offers is handed on as an
      // empty text.
      const item = items.find(entry => entry.types.includes(type))
      return item ? (await item.getType(type)).text() : ''
    }
    copied(await text('text/plain'), await text('text/html'))
  }
}

/** The engine would show them on a screen that it doesn't have. */
function watchNotifications({ notify }: PageHelp) {
  if (!('Notification' in window)) return
  // A proxy keeps static members such as `permission` working, and passing `kind` on keeps
  // subclasses of `Notification` intact.
  window.Notification = new Proxy(Notification, {
    construct(Made, args, kind) {
      const made: Notification = Reflect.construct(Made, args, kind)
      notify(made.title, made.body, () => void made.dispatchEvent(new Event('click', { cancelable: true })))
      return made
    },
  })
  const registration = window.ServiceWorkerRegistration?.prototype
  if (!registration) return
  const { showNotification } = registration
  registration.showNotification = async function (title, options) {
    await showNotification.call(this, title, options)
    notify(title, options?.body ?? '', () => {})
  }
}

function watchKeys({ hasKeys }: PageHelp) {
  const { hasFocus } = Document.prototype
  Document.prototype.hasFocus = function () {
    // Both must agree: the keys go to this page, and the focus is in this very document.
    return hasKeys() && hasFocus.call(this)
  }
}

refuseUnseen()

awaitHello(node =>
  createMembrane(
    node,
    'page',
    (name, members) => {
      if (name === '') {
        watchClipboard(members as PageHelp)
        watchNotifications(members as PageHelp)
        watchKeys(members as PageHelp)
        return
      }
      // Without `writable` or `configurable` the property can't be reassigned or deleted by the
      // page.
      defineProperty(window, name, { value: deeplyFrozen(members), enumerable: true })
    },
    error => reportError(error),
  ),
)
