// Stands in a studio view for a page that did not load, and leads back to it.

const WAIT = 20

const isOffline = !navigator.onLine

function goBack() {
  const back = new URLSearchParams(location.search).get('back') ?? ''
  if (back.startsWith('https://')) location.href = back
  else history.back()
}

if (isOffline) {
  document.querySelector('h1')!.textContent = 'You’re offline'
  document.querySelector('#message')!.textContent =
    'Quillane Forge couldn’t reach its pages. Your work is safe in your account. This page opens again by itself when the connection is back.'
}
const button = document.querySelector('button')!
button.addEventListener('click', goBack)
button.focus()
window.addEventListener('online', goBack)
// Whoever reloads wants the page that is missing, not this one.
const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
if (start?.type === 'reload') goBack()

if (!isOffline) {
  const line = document.querySelector('#count')!
  let count = WAIT
  setInterval(() => {
    // The suite says so of a page that it keeps awake behind others.
    if (document.hidden || document.documentElement.hasAttribute('data-unseen')) return
    count--
    if (count > 0) line.textContent = `Trying again in ${count} s`
    else {
      count = WAIT
      goBack()
    }
  }, 1_000)
}
