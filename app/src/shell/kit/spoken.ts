/**
 * Told to screen readers alone: what everybody else sees happen, such as a row that leaves its list. For what nobody would
 * see either there is the toast.
 */
export function speak(text: string) {
  const words = document.createElement('span')
  words.className = 'spoken'
  words.textContent = text
  document.getElementById('toasts')?.append(words)
  setTimeout(() => words.remove(), 5000)
}
