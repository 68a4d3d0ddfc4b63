// A box for plain text loses the italics of what is pasted. *Stars* around them give them back in every file.

export interface Run {
  text: string
  isItalic: boolean
}

/** A list's numbers and bullets are in the plain text alone. */
const MOST_BETWEEN = 12

/**
 * The plain text with stars around its italic runs, which are those of the same text with its looks, in order. Where the
 * two part ways it stays as it is from there on.
 */
export function withStars(plain: string, runs: readonly Run[]) {
  let [made, copied, at] = ['', 0, 0]
  for (const { text, isItalic } of runs) {
    let [from, to] = [-1, -1]
    for (const sign of text.replace(/\s+/g, '')) {
      const found = plain.indexOf(sign, at)
      if (found < 0 || found - at > MOST_BETWEEN) return made + plain.slice(copied)
      if (from < 0) from = found
      at = to = found + sign.length
    }
    if (!isItalic || from < 0) continue
    // Each paragraph has stars of its own.
    made += plain.slice(copied, from) + plain.slice(from, to).replace(/[^\r\n]*\S/g, line => `*${line}*`)
    copied = to
  }
  return made + plain.slice(copied)
}

const ITALIC = 'i, em, [style*="font-style:italic"], [style*="font-style: italic"]'

function runsIn(html: string) {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const runs: Run[] = []
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const { nodeValue, parentElement } = texts.currentNode as Text
    const [text, isItalic] = [nodeValue ?? '', !!parentElement?.closest(ITALIC)]
    const last = runs.at(-1)
    if (parentElement?.closest('style, script, title')) continue
    // Word parts a run at every check of its spelling.
    if (last && (last.isItalic === isItalic || !text.trim())) last.text += text
    else runs.push({ text, isItalic })
  }
  return runs
}

export function keepItalics(box: HTMLTextAreaElement) {
  box.addEventListener('paste', event => {
    const [plain, html] = ['text/plain', 'text/html'].map(type => event.clipboardData?.getData(type) ?? '')
    const text = html && withStars(plain, runsIn(html))
    if (!text || text === plain) return
    event.preventDefault()
    box.setRangeText(text, box.selectionStart, box.selectionEnd, 'end')
    box.dispatchEvent(new InputEvent('input', { bubbles: true }))
  })
}
