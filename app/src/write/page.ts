/** Once the document has been parsed; at once when it already has. */
export function parsed(work: () => void) {
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', work, { once: true })
  else work()
}

type Attributes = Record<string, string>

export function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
  element.append(...children)
  return element
}

export function button(label: string, attributes: Attributes, pressed: (event: MouseEvent) => void) {
  const element = make('button', { type: 'button', ...attributes }, label)
  element.addEventListener('click', pressed)
  return element
}
