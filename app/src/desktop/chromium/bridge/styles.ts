/**
 * Lets the style elements that a bridge makes apply whatever the page's content policy says: where the policy blocks
 * one, its text is adopted as a sheet instead. Styles that the page itself makes stay blocked.
 */
export function keepStyles() {
  const ours = new WeakSet<Node>()
  const sheets = new Map<HTMLStyleElement, CSSStyleSheet>()
  const create = document.createElement.bind(document) as (
    name: string,
    options?: ElementCreationOptions,
  ) => HTMLElement

  function update(style: HTMLStyleElement) {
    if (!style.isConnected) {
      const sheet = sheets.get(style)
      sheets.delete(style)
      if (sheet) document.adoptedStyleSheets = document.adoptedStyleSheets.filter(entry => entry !== sheet)
      return
    }
    if (style.sheet) return
    const sheet = sheets.get(style) ?? new CSSStyleSheet()
    sheet.replaceSync(style.textContent ?? '')
    if (sheets.has(style)) return
    sheets.set(style, sheet)
    document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]
  }

  const watcher = new MutationObserver(changes => {
    const touched = new Set<HTMLStyleElement>()
    for (const { target, addedNodes, removedNodes } of changes)
      for (const node of [target, target.parentNode, ...addedNodes, ...removedNodes])
        if (node && ours.has(node)) touched.add(node as HTMLStyleElement)
    for (const style of touched) update(style)
  })

  // This world's own view of the document: the page's `createElement` is untouched.
  document.createElement = ((name: string, options?: ElementCreationOptions) => {
    const element = create(name, options)
    if (element instanceof HTMLStyleElement) {
      if (!ours.has(document)) {
        ours.add(document)
        watcher.observe(document, { childList: true, subtree: true, characterData: true })
      }
      ours.add(element)
    }
    return element
  }) as typeof document.createElement
}

/** Each blink of a text cursor would send the whole page to the window again. */
export function stillCaret() {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(':root { caret-animation: manual }')
  document.adoptedStyleSheets.push(sheet)
}
