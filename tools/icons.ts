// Draws `icons.json` from the icon package through `icon-names.json`: the suite's name for an icon on the left, the
// package's on the right (with ":fill" when the plain name is to be solid too); and the app's own icon. Run it after
// adding a name:
//   npx tsx tools/icons.ts
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { argv } from 'node:process'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import names from '../app/src/shell/kit/icon-names.json' with { type: 'json' }
import { MARK } from '../app/src/shell/kit/mark-drawing.ts'

const { resolve } = createRequire(import.meta.url)

/** The outline of one drawing as path data. Icons are outlines only, so that the page never parses markup for them. */
function outline(name: string, weight: 'regular' | 'fill') {
  const file = `@phosphor-icons/core/${weight}/${name}${weight === 'fill' ? '-fill' : ''}.svg`
  const svg = readFileSync(resolve(file), 'utf8')
  const paths = [...svg.matchAll(/<path d="([^"]+)"\/>/g)].map(match => match[1])
  if (!paths.length || (svg.match(/<[a-z]/g) ?? []).length !== paths.length + 1)
    throw new Error(`Not an outline: ${name}`)
  return paths.join('')
}

export function drawIcons(): Record<string, string> {
  const icons: Record<string, string> = {}
  for (const [name, drawing] of Object.entries(names)) {
    const [base, solid] = drawing.split(':')
    icons[name] = outline(base, solid ? 'fill' : 'regular')
    icons[`${name}:fill`] = outline(base, 'fill')
  }
  return icons
}

/** The mark on a tile of ink, as taskbars and docks show it. */
const APP_ICON = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 192 192">
  <rect x="8" y="8" width="176" height="176" rx="40" fill="#141413"/>
  <path transform="translate(32 32)" fill="#f1f0ed" d="${MARK}"/>
</svg>`

if (argv[1] === fileURLToPath(import.meta.url)) {
  const file = fileURLToPath(new URL('../app/src/shell/kit/icons.json', import.meta.url))
  writeFileSync(file, `${JSON.stringify(drawIcons(), null, 1)}\n`)
  const icon = sharp(Buffer.from(APP_ICON), { density: 192 }).resize(512, 512)
  icon.png({ compressionLevel: 9 }).toFile(fileURLToPath(new URL('../app/src/shell/icon.png', import.meta.url)))
}
