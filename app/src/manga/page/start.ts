// What the page's process was started with.

export type Build = 'mac' | 'win' | 'linux'

export const arg = (name: string) =>
  desktop.args.find(text => text.startsWith(`--${name}=`))?.slice(name.length + 3) ?? ''

function buildOf(named: string, platform: string): Build {
  if (named === 'mac' || named === 'win' || named === 'linux') return named
  if (platform === 'darwin') return 'mac'
  return platform === 'win32' ? 'win' : 'linux'
}

export const build = buildOf(arg('xt-build'), arg('xt-platform'))

/** False on the suite's offline page and on any other site. */
export function isSite() {
  try {
    return new URL(arg('xt-site')).origin === location.origin
  } catch {
    return false
  }
}
