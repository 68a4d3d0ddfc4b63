const QUERY = /^\s*\(\s*prefers-color-scheme\s*:\s*(dark|light)\s*\)\s*$/

/**
 * A frame's `prefers-color-scheme` follows its element in most browsers, but not in all, and not in one that is told what
 * to prefer. So scripts that ask get the suite's own word. Answers how to change it.
 */
export function followLook(isDark: boolean) {
  const ask = window.matchMedia.bind(window)
  const asked = new Map<MediaQueryList, () => boolean>()

  window.matchMedia = media => {
    const look = QUERY.exec(media)?.[1]
    if (!look) return ask(media)
    // One that never changes by itself.
    const list = ask('all')
    const matches = () => isDark === (look === 'dark')
    asked.set(list, matches)
    return Object.defineProperties(list, { media: { value: media }, matches: { get: matches } })
  }

  return (dark: boolean) => {
    if (dark === isDark) return
    isDark = dark
    for (const [list, matches] of asked)
      list.dispatchEvent(new MediaQueryListEvent('change', { media: list.media, matches: matches() }))
  }
}
