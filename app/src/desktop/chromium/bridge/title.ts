/** Tells the document's title once it is there, and whenever it changes. */
export function watchTitle(tell: (title: string) => void) {
  let known: string | null = null
  const look = () => {
    if (document.title !== known) tell((known = document.title))
  }
  const watch = () => {
    look()
    const changes = { childList: true, subtree: true, characterData: true }
    new MutationObserver(look).observe(document.head ?? document.documentElement, changes)
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', watch, { once: true })
  else watch()
}
