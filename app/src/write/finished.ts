const WORDS = 'Your book is finished'
const CHECK_AFTER = 1_500

function finishedBook() {
  if (!location.pathname.endsWith('/dashboard/write.php')) return ''
  const id = new URLSearchParams(location.search).get('id') ?? ''
  if (!/^\d{1,12}$/.test(id)) return ''
  // The words on screen cost a layout, and this runs after every change of the page.
  if (!document.body.textContent?.includes(WORDS)) return ''
  // biome-ignore lint/performance/useDomNodeTextContent: only what the person can see counts
  return document.body.innerText.includes(WORDS) ? id : ''
}

/** Tells the suite once that the site says so of the book on this page. */
export function watchForFinishedBook() {
  const told = new Set<string>()
  let isDue = false
  const check = () => {
    isDue = false
    const id = finishedBook()
    if (!id || told.has(id)) return
    told.add(id)
    desktop.request('xt:site-book-done', { id }).catch(() => {})
  }
  const later = () => {
    if (!isDue) setTimeout(check, CHECK_AFTER)
    isDue = true
  }
  new MutationObserver(later).observe(document.body, { subtree: true, childList: true, characterData: true })
  later()
}
