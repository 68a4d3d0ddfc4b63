// Copies the typefaces that the suite ships out of their packages, each with its licence, and writes down which letters
// the cover typefaces have: `cover-letters.json`, kept with the sources.
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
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

/** Answers whether the file is a new one. */
function copy(from, to) {
  if (existsSync(to)) return false
  copyFileSync(from, to)
  return true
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

/** The scripts of the cover typefaces, each in files of its own. Those that lettering can't set are left out. */
const SUBSETS = ['latin', 'latin-ext', 'cyrillic', 'cyrillic-ext', 'greek', 'vietnamese']

const slugOf = family => family.toLowerCase().replace(/\s+/g, '-')

/** A family's faces as [where it comes from, its file's name without the ending], by subset. */
function facesOf({ family, weights, italics, whole }) {
  const slug = slugOf(family)
  if (whole) {
    const cut = weight => `${weight}${{ 400: 'Regular', 600: 'SemiBold', 900: 'Black' }[weight]}`
    const source = `${root}node_modules/@expo-google-fonts/${slug}/`
    const file = weight => `${source}${cut(weight)}/${family.replace(/\s+/g, '')}_${cut(weight)}.ttf`
    const all = weights.map(weight => [file(weight), `${slug}-all-${weight}-normal.ttf`])
    return { licence: `${source}LICENSE_FONT`, subsets: new Map([['all', all]]) }
  }
  const source = `${root}node_modules/@fontsource/${slug}/`
  const faces = [...weights.map(weight => `${weight}-normal`), ...italics.map(weight => `${weight}-italic`)]
  const has = subset => faces.every(face => existsSync(`${source}files/${slug}-${subset}-${face}.woff2`))
  const subsets = SUBSETS.filter(subset => has(subset) && (subset !== 'cyrillic-ext' || has('cyrillic')))
  const files = subset =>
    faces.map(face => [`${source}files/${slug}-${subset}-${face}.woff2`, `${slug}-${subset}-${face}.woff2`])
  return { licence: `${source}LICENSE`, subsets: new Map(subsets.map(subset => [subset, files(subset)])) }
}

/** "a1-17f 192": code points in rising order, those of plain English left out. */
function rangesOf(points) {
  const ranges = []
  for (const point of [...points].filter(each => each > 0xa0).sort((a, b) => a - b)) {
    const last = ranges.at(-1)
    if (last?.[1] === point - 1) last[1] = point
    else ranges.push([point, point])
  }
  return ranges.map(ends => [...new Set(ends)].map(end => end.toString(16)).join('-')).join(' ')
}

/** The letters that every weight and style of a family has. */
async function lettersOf(subsets) {
  const { create } = await import('fontkit')
  const letters = new Set()
  for (const files of subsets.values()) {
    const [first, ...others] = files.map(([from]) => new Set(create(readFileSync(from)).characterSet))
    for (const point of first) if (others.every(other => other.has(point))) letters.add(point)
  }
  return rangesOf(letters)
}

/** What the table of cover typefaces implies and nothing else: a face that left the table leaves the folder. */
async function coverFonts() {
  const folder = `${root}app/src/shell/fonts/cover/`
  const table = `${root}app/src/shell/covers/cover-letters.json`
  const { families } = JSON.parse(readFileSync(`${root}app/src/shell/covers/cover-fonts.json`, 'utf8'))
  mkdirSync(folder, { recursive: true })
  const wanted = new Set()
  const faces = families.map(entry => [entry.family, facesOf(entry)])
  let isNew = !existsSync(table)
  for (const [family, { licence, subsets }] of faces) {
    for (const [from, name] of [...subsets.values()].flat()) {
      isNew = copy(from, folder + name) || isNew
      wanted.add(name)
    }
    const name = `${slugOf(family)}-LICENSE.txt`
    copy(licence, folder + name)
    wanted.add(name)
  }
  for (const name of readdirSync(folder)) if (!wanted.has(name)) rmSync(folder + name, { recursive: true })
  if (!isNew) return
  const rows = []
  for (const [family, { subsets }] of faces)
    rows.push(
      `  ${JSON.stringify(family)}: ${JSON.stringify({ subsets: [...subsets.keys()], letters: await lettersOf(subsets) })}`,
    )
  writeFileSync(table, `{\n${rows.join(',\n')}\n}\n`)
}

export async function copyFonts() {
  interfaceFonts()
  await coverFonts()
  printFonts()
}
