// What an element is to a screen reader: its own word for it, or what HTML says.

const TAGS: Record<string, string> = {
  ARTICLE: 'article',
  ASIDE: 'complementary',
  BLOCKQUOTE: 'blockquote',
  BUTTON: 'button',
  CODE: 'code',
  DD: 'definition',
  DETAILS: 'group',
  DIALOG: 'dialog',
  DT: 'term',
  FIELDSET: 'group',
  FIGURE: 'figure',
  H1: 'heading',
  H2: 'heading',
  H3: 'heading',
  H4: 'heading',
  H5: 'heading',
  H6: 'heading',
  HR: 'separator',
  LI: 'listitem',
  MAIN: 'main',
  MENU: 'list',
  METER: 'meter',
  NAV: 'navigation',
  OL: 'list',
  OPTGROUP: 'group',
  OPTION: 'option',
  OUTPUT: 'status',
  P: 'paragraph',
  PROGRESS: 'progressbar',
  SEARCH: 'search',
  SUMMARY: 'button',
  TABLE: 'table',
  TD: 'cell',
  TEXTAREA: 'textbox',
  TR: 'row',
  UL: 'list',
}

const INPUTS: Record<string, string> = {
  button: 'button',
  checkbox: 'checkbox',
  color: 'button',
  file: 'button',
  image: 'button',
  number: 'spinbutton',
  radio: 'radio',
  range: 'slider',
  reset: 'button',
  search: 'searchbox',
  submit: 'button',
}

const KNOWN = new Set(
  `alert alertdialog application article banner blockquote button cell checkbox code columnheader combobox complementary
  contentinfo definition dialog directory document feed figure form grid gridcell group heading img link list listbox
  listitem log main marquee math menu menubar menuitem menuitemcheckbox menuitemradio meter navigation none note option
  paragraph presentation progressbar radio radiogroup region row rowgroup rowheader scrollbar search searchbox separator
  slider spinbutton status switch tab table tablist tabpanel term textbox timer toolbar tooltip tree treegrid
  treeitem`.split(/\s+/),
)

/** Their parts belong to them: a screen reader meets such an element as one thing with one name. */
export const WHOLE = new Set(
  `button checkbox img menuitemcheckbox menuitemradio meter option progressbar radio scrollbar separator slider switch
  tab`.split(/\s+/),
)

/** What they hold is their name. */
export const NAMED_BY_PARTS = new Set([
  ...`cell columnheader gridcell heading link listitem menuitem row rowheader tooltip treeitem`.split(/\s+/),
  ...['button', 'checkbox', 'menuitemcheckbox', 'menuitemradio', 'option', 'radio', 'switch', 'tab'],
])

const SECTIONS = 'article, aside, main, nav, section'
const isListed = (element: Element) => element.hasAttribute('list')

function ofInput(input: HTMLInputElement) {
  if (isListed(input) && ['text', 'search', 'url', 'tel', 'email'].includes(input.type)) return 'combobox'
  return INPUTS[input.type] ?? 'textbox'
}

/** '' when it is only a piece of the page; `isNamed` is asked of those that count only with a name. */
export function roleOf(element: Element, isNamed: () => boolean): string {
  const own = element
    .getAttribute('role')
    ?.toLowerCase()
    .split(/\s+/)
    .find(role => KNOWN.has(role))
  // What can have the focus is never without a role.
  if (own && own !== 'none' && own !== 'presentation') return own
  if (own && !element.matches('a[href], button, input, select, textarea, [tabindex]')) return ''
  if (element instanceof HTMLInputElement) return ofInput(element)
  if (element instanceof HTMLSelectElement) return element.multiple || element.size > 1 ? 'listbox' : 'combobox'
  if (element instanceof HTMLImageElement) return element.getAttribute('alt') === '' && !isNamed() ? '' : 'img'
  switch (element.tagName) {
    case 'A':
    case 'AREA':
      return element.hasAttribute('href') ? 'link' : ''
    case 'HEADER':
      return element.parentElement?.closest(SECTIONS) ? '' : 'banner'
    case 'FOOTER':
      return element.parentElement?.closest(SECTIONS) ? '' : 'contentinfo'
    case 'TH':
      return element.getAttribute('scope') === 'row' ? 'rowheader' : 'columnheader'
    case 'FORM':
      return isNamed() ? 'form' : ''
    case 'SECTION':
      return isNamed() ? 'region' : ''
    case 'IFRAME':
      return 'group'
    case 'svg':
    case 'CANVAS':
      return isNamed() ? 'img' : ''
    case 'AUDIO':
    case 'VIDEO':
      return 'group'
    default:
      if (Object.hasOwn(TAGS, element.tagName)) return TAGS[element.tagName]
      return element instanceof HTMLElement && element.isContentEditable && isEditingHost(element) ? 'textbox' : ''
  }
}

/** The outermost element of a text that can be edited in place. */
export const isEditingHost = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement && element.isContentEditable && !element.parentElement?.isContentEditable
