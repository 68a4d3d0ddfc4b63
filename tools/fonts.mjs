// Copies the typefaces that the suite ships out of their packages, each with its licence.
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const INTERFACE = [
  ['geist', [400, 500, 600, 700], []],
  ['geist-mono', [400], []],
  ['newsreader', [400, 500, 600], [400, 500]],
]
const PRINT = {
  '400Regular': 'regular',
  '400Regular_Italic': 'italic',
  '700Bold': 'bold',
  '700Bold_Italic': 'bolditalic',
}

function copy(from, to) {
  if (!existsSync(to)) copyFileSync(from, to)
}

function interfaceFonts() {
  const folder = `${root}app/src/shell/fonts/ui/`
  mkdirSync(folder, { recursive: true })
  for (const [slug, upright, italic] of INTERFACE) {
    const source = `${root}node_modules/@fontsource/${slug}/`
    const faces = [...upright.map(weight => `${weight}-normal`), ...italic.map(weight => `${weight}-italic`)]
    for (const face of faces) {
      for (const subset of ['latin', 'latin-ext']) {
        const name = `${slug}-${subset}-${face}.woff2`
        copy(`${source}files/${name}`, folder + name)
      }
    }
    copy(`${source}LICENSE`, `${folder}${slug}-LICENSE.txt`)
  }
}

function printFonts() {
  const folder = `${root}app/src/print-fonts/`
  const source = `${root}node_modules/@expo-google-fonts/source-serif-4/`
  mkdirSync(folder, { recursive: true })
  for (const [cut, name] of Object.entries(PRINT)) {
    copy(`${source}${cut}/SourceSerif4_${cut}.ttf`, `${folder}source-serif-4-${name}.ttf`)
  }
  copy(`${source}LICENSE_FONT`, `${folder}source-serif-4-LICENSE.txt`)
}

/** What the table of cover typefaces implies and nothing else: a face that left the table leaves the folder. */
function coverFonts() {
  const folder = `${root}app/src/shell/fonts/cover/`
  const { families, latinOnly } = JSON.parse(readFileSync(`${root}app/src/shell/covers/cover-fonts.json`, 'utf8'))
  mkdirSync(folder, { recursive: true })
  const wanted = new Set()
  const take = (from, name) => {
    copy(from, folder + name)
    wanted.add(name)
  }
  for (const { family, weights, italics } of families) {
    const slug = family.toLowerCase().replace(/\s+/g, '-')
    const source = `${root}node_modules/@fontsource/${slug}/`
    const faces = [...weights.map(weight => `${weight}-normal`), ...italics.map(weight => `${weight}-italic`)]
    for (const subset of latinOnly.includes(family) ? ['latin'] : ['latin', 'latin-ext']) {
      for (const face of faces) {
        const name = `${slug}-${subset}-${face}.woff2`
        take(`${source}files/${name}`, name)
      }
    }
    take(`${source}LICENSE`, `${slug}-LICENSE.txt`)
  }
  for (const name of readdirSync(folder)) if (!wanted.has(name)) rmSync(folder + name, { recursive: true })
}

export function copyFonts() {
  interfaceFonts()
  coverFonts()
  printFonts()
}
