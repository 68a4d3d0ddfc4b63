// What a bridge needs to work in a page of the site. The manga pages' bridge uses it too.

/** Once the document has been parsed; at once when it already has. */
export function parsed(work: () => void) {
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', work, { once: true })
  else work()
}

/** At once, or the moment that the document has a root: a bridge starts before the first tag is read. */
export function withRoot(work: (root: HTMLElement) => void) {
  if (document.documentElement) return work(document.documentElement)
  const watcher = new MutationObserver(() => {
    if (!document.documentElement) return
    watcher.disconnect()
    work(document.documentElement)
  })
  watcher.observe(document, { childList: true })
}

/**
 * A mouse's side buttons and a keyboard's keys for browsers: with them the engine would leave the page by itself, and
 * nobody would be asked about what is unsaved. Back is the suite's own.
 */
export function takeBack(back: () => unknown) {
  const take = (event: Event, isBack: boolean) => {
    event.preventDefault()
    if (isBack) back()
  }
  window.addEventListener('mouseup', event => event.button > 2 && take(event, event.button === 3), true)
  window.addEventListener(
    'keydown',
    event => /^Browser/.test(event.key) && take(event, event.key === 'BrowserBack'),
    true,
  )
}

const IMPORT = /@import[^;]*;/

/**
 * Plain, and once more in a layer that comes before any of the site's: of two declarations marked important, the one in
 * the earlier layer wins, and an unlayered one loses to both. An import only counts as the first rule.
 */
export const layered = (sheet: string) => `${sheet}\n@layer xt-app {\n${sheet.replace(IMPORT, '')}\n}`

export type Attributes = Record<string, string>

export function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
  element.append(...children)
  return element
}

export function button(label: string, attributes: Attributes, pressed: (event: MouseEvent) => void) {
  const element = make('button', { type: 'button', ...attributes }, label)
  element.addEventListener('click', pressed)
  return element
}
