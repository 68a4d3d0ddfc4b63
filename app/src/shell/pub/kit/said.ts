import { h } from '../../kit/elements.ts'

export const TOO_LONG = 'That address is too long to keep. Take the short one from the store’s own “Share” button.'

/** The line under a box that says what became of what was typed. */
export function saidLine() {
  const line = h('p.pub-note.pub-said', { role: 'status' })
  function show(text: string, warning: boolean) {
    line.textContent = text
    line.classList.toggle('to-check', warning)
  }
  return { line, say: (text: string) => show(text, false), warn: (text: string) => show(text, true) }
}
