import icons from './icons.json' with { type: 'json' }

type Child = Node | string | null | false
type Props<Tag extends keyof HTMLElementTagNameMap> = Partial<Omit<HTMLElementTagNameMap[Tag], 'style' | 'dataset'>> & {
  class?: string
  style?: Partial<CSSStyleDeclaration>
  data?: Record<string, string>
  aria?: Record<string, string>
}

/** An element with its properties and children; texts never become markup. */
export function h<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, props: Props<Tag> = {}, ...children: Child[]) {
  const { class: name, style, data, aria, ...rest } = props
  const element = document.createElement(tag)
  if (name) element.className = name
  Object.assign(element.style, style)
  Object.assign(element.dataset, data)
  for (const [key, value] of Object.entries(aria ?? {})) element.setAttribute(`aria-${key}`, value)
  Object.assign(element, rest)
  element.append(...children.filter(child => child !== null && child !== false))
  return element
}

export type IconName = keyof typeof icons

const SVG = 'http://www.w3.org/2000/svg'

export function icon(name: IconName, size = 18) {
  const svg = document.createElementNS(SVG, 'svg')
  svg.setAttribute('viewBox', '0 0 256 256')
  svg.setAttribute('width', String(size))
  svg.setAttribute('height', String(size))
  svg.setAttribute('aria-hidden', 'true')
  const path = document.createElementNS(SVG, 'path')
  path.setAttribute('d', icons[name])
  svg.append(path)
  return svg
}

export function byId(id: string) {
  const element = document.getElementById(id)
  if (!element) throw new Error(`No #${id} in the page`)
  return element
}
