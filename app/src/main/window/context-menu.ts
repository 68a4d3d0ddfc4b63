import type { ContextMenuInfo, Desktop, MenuItem, Page } from '../../desktop/types.ts'

const SUGGESTIONS = 5
const separator: MenuItem = { separator: true }

/** The right-click menu of the studio views. */
export function contextMenu({ menu, clipboard }: Desktop, page: Page, info: ContextMenuInfo) {
  const items: MenuItem[] = []
  if (info.misspelt) {
    const words = info.suggestions.slice(0, SUGGESTIONS)
    items.push(...words.map(word => ({ label: word, action: () => page.replaceMisspelling(word) })))
    if (words.length) items.push(separator)
  }
  if (info.editable)
    items.push(
      { label: 'Cut', enabled: info.canCut, action: () => page.cut() },
      { label: 'Copy', enabled: info.canCopy, action: () => page.copy() },
      { label: 'Paste', enabled: info.canPaste, action: () => page.paste() },
      separator,
      { label: 'Select All', action: () => page.selectAll() },
    )
  else if (info.selection) items.push({ label: 'Copy', action: () => page.copy() })
  if (/^https?:/i.test(info.link))
    items.push({ label: 'Copy Link', action: () => void clipboard.writeText(info.link).catch(() => {}) })
  if (items.length) menu.popUp(page, items)
}
