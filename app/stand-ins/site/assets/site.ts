// On every page of the site, before anything is drawn: its light or dark.

export {}

const system = matchMedia('(prefers-color-scheme: light)')

function show(theme: string) {
  const isLight = theme === 'light' || (theme !== 'dark' && system.matches)
  document.documentElement.dataset.xtTheme = isLight ? 'light' : 'dark'
}

const kept = () => /(?:^|; )xt_theme=(\w+)/.exec(document.cookie)?.[1] ?? 'system'

show(kept())
system.addEventListener('change', () => show(kept()))
Object.assign(window, { XTTheme: { set: show } })
