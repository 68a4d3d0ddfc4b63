// The editor's buttons in the shell's top bar: saving the cover as a file, and putting it to use.

import type { MenuItem } from '../../../kit/overlays.ts'
import { QF } from '../../../lib.ts'
import { exportAs, exportSvg } from './files.ts'
import type { CoverUse, Editor } from './types.ts'

/**
 * Either one is enough: a design without artwork counts, and so does an artwork without lettering.
 */
export const isStarted = ({ doc }: Editor) => !!doc.design || doc.art !== ''

export const useOnOwnBook = (E: Editor) => QF.coverUseOwn(E)

/**
 * Called each time the menu opens, so the SVG entries follow the kind of lettering in use at that
 * moment.
 */
const formats = (E: Editor): MenuItem[] => [
  { icon: 'image', label: 'PNG picture (best quality)', run: () => exportAs(E, 'png') },
  { icon: 'image', label: 'JPEG picture (smaller, for stores)', run: () => exportAs(E, 'jpg') },
  { icon: 'printer', label: 'PDF (for print)', run: () => exportAs(E, 'pdf') },
  ...(E.tools.isArt()
    ? ([
        '-',
        { icon: 'layers', label: 'SVG: the whole cover, lettering as vectors', run: () => exportSvg(E, 'cover') },
        {
          icon: 'type',
          label: 'SVG: the lettering alone (for Affinity, Illustrator, Inkscape)',
          run: () => exportSvg(E, 'lettering'),
        },
      ] as const)
    : []),
]

export function topButtons(E: Editor) {
  // The button is handed to its own click handler so that the menu can open at it. It needs the
  // written type because its initializer refers to itself.
  function menuButton(classes: string, iconName: string, label: string, title: string, open: (at: Element) => void) {
    const button: HTMLElement = QF.btn(classes, iconName, label, () => open(button), { title, 'aria-haspopup': 'menu' })
    return button
  }

  // Returns the click handler, with the filter for the uses already set. The check for a started
  // cover and the list of uses run at each click, not when the button is built.
  const offerUses = (wanted: (use: CoverUse) => boolean) => (at: Element) => {
    if (!isStarted(E)) return QF.toast('Create the cover first.')
    const uses = QF.coverUses(E).filter(wanted)
    const asPicture = { icon: 'download', label: 'Save it as a picture', run: () => exportAs(E, 'jpg') }
    // The separator goes in only when there is a use above it; otherwise false stands in its
    // place.
    QF.menu(at, [...uses, uses.length > 0 && '-', asPicture])
  }

  // Read once for the choice of buttons and their labels, whereas the handlers below look at E
  // again when they run.
  const { book, design } = E.doc
  // Until there is lettering, creating it is the screen's main button.
  const main = design ? 'primary' : ''
  const saveAs = menuButton('quiet', 'download', 'Save as…', 'Save the cover as a file on this computer', at =>
    QF.menu(at, formats(E)),
  )
  // With no book, or with a manga, there is no button for one direct use, so a single menu offers
  // every use.
  if (!book || book.ws === 'manga') {
    const hint = 'Put this cover on a book or an audiobook, or share it'
    const offerAll = offerUses(() => true)
    return [saveAs, menuButton(main, 'check', 'Use it', hint, offerAll)]
  }
  const hint = 'Another book or audiobook, Publish, sharing, or a picture file'
  // The use marked own is left out here, because the main button beside this menu already does it.
  const offerOthers = offerUses(use => !use.own)
  const label = book.ws === 'audio' ? 'Use it for this audiobook' : 'Use it for this book'
  return [
    saveAs,
    menuButton('quiet', 'ellipsis', 'Also use it for…', hint, offerOthers),
    QF.btn(main, 'check', label, () => useOnOwnBook(E), { title: `Put this cover on “${book.title || 'the book'}”` }),
  ]
}
