// The suite's look over the site's pages. It has to be in before the first paint.

import type { WriteStart } from '../main/studios/site-write.ts'
import { layered, withRoot } from './page.ts'
import palette from './palette.css' with { type: 'text' }
import suite from './quillane.css' with { type: 'text' }
import frame from './site-frame.css' with { type: 'text' }

const ID = 'xtd-suite-css'

const channel = (value: number) => {
  const part = value / 255
  return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
}

/** The look's variables for a colour of the person's own; null for anything that is none. */
export function accentVariables(color: unknown) {
  const hex = /^#([0-9a-f]{2})([0-9a-f]{2})([0-9a-f]{2})$/i.exec(String(color))
  if (!hex) return null
  const [red, green, blue] = hex.slice(1).map(part => Number.parseInt(part, 16)) as [number, number, number]
  const luminance = 0.2126 * channel(red) + 0.7152 * channel(green) + 0.0722 * channel(blue)
  return {
    '--os-accent': hex[0],
    '--os-accent-rgb': `${red}, ${green}, ${blue}`,
    '--os-accent-ink': luminance > 0.45 ? '#000000' : '#ffffff',
  }
}

function put(root: HTMLElement, { dressed, accent }: Partial<WriteStart>) {
  root.classList.add('xtd-app', 'qf-app')
  for (const [name, value] of Object.entries(accentVariables(accent) ?? {})) root.style.setProperty(name, value)
  if (!dressed || document.getElementById(ID)) return
  const style = document.createElement('style')
  style.id = ID
  style.textContent = layered(`${frame}\n${palette}\n${suite}`)
  root.prepend(style)
}

export const dress = (start: Partial<WriteStart>) => withRoot(root => put(root, start))
