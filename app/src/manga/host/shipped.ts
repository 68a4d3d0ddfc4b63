// The files of the page side that the host hands to the site's pages as text, where the build puts them. The two
// scripts are bundled from `.bridge.ts` files of the same name; the sheets are copied.

import { readFileSync } from 'node:fs'
import { ownFile } from '../../common/places.ts'

const SHIPPED = {
  'palette.css': 'write/palette.css',
  'qf-manga.css': 'manga/page/sheets/qf-manga.css',
  'shell.css': 'manga/page/sheets/shell.css',
  'gen-overlay.js': 'manga/page/scene/gen-overlay.bridge.js',
  'gen-hook.js': 'manga/page/scene/gen-hook.bridge.js',
}

/** '' when it can't be read. */
export function readText(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

/** '' when the build has none: the studio then works without it. */
export const shipped = (name: keyof typeof SHIPPED) => readText(ownFile(SHIPPED[name]))

/** The suite's own look for the manga pages. */
export const ownSheet = () => shipped('palette.css') + shipped('qf-manga.css')
