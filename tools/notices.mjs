// Writes NOTICES.txt: the licences of the libraries, icons and typefaces that ship with the suite, read from the
// packages themselves. With --check it only says whether the file is still true.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const FILE = `${root}NOTICES.txt`
const LICENCE_FILE = /^(licen[cs]e|copying|notice|ofl)/i
const COPYRIGHT = /^[^\n]*(copyright (\(c\)|©|\d{4})|^©)[^\n]*$/gim
const RULE = '='.repeat(100)

/** Builds for one platform are not all on this computer; each comes under the package that loads it. */
const shipped = Object.entries(JSON.parse(readFileSync(`${root}package-lock.json`, 'utf8')).packages).filter(
  ([path, { dev, devOptional }]) => path && !dev && !devOptional,
)

function licenceOf(path) {
  const names = readdirSync(root + path).filter(name => LICENCE_FILE.test(name))
  return names
    .sort()
    .map(name => readFileSync(`${root}${path}/${name}`, 'utf8').replace(/[ \t\r]+$/gm, ''))
    .join('\n\n')
}

/** Packages whose texts differ only in who holds the copyright share one copy of it. */
const groups = new Map()
for (const [path, { version, license, optional }] of shipped) {
  const text = optional ? '' : licenceOf(path)
  const terms = text
    .replace(COPYRIGHT, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  const key = terms.replace(/\W+/g, '').toLowerCase()
  const group = groups.get(key) ?? { terms, packages: [] }
  const holders = [...new Set(text.match(COPYRIGHT))].map(line => `\n    ${line.trim()}`).join('')
  group.packages.push(`${path.split('node_modules/').at(-1)} ${version} (${license ?? 'see below'})${holders}`)
  groups.set(key, group)
}

const NO_TEXT = 'These come under the licences named beside them; their packages hold the texts, where there are any.'
const sections = [...groups.values()].map(({ terms, packages }) => `${packages.join('\n')}\n\n${terms || NO_TEXT}`)
const head = 'Quillane Forge ships these libraries, icons and typefaces. Written by `npm run notices`.'
const PATENTS =
  'libheif-js and @ffmpeg-installer decode HEVC, which is under patents: whoever ships them may need a licence for it.'
const notices = `${[`${head}\n\n${PATENTS}`, ...sections].join(`\n\n${RULE}\n\n`)}\n`

if (!process.argv.includes('--check')) writeFileSync(FILE, notices)
else if (!existsSync(FILE) || readFileSync(FILE, 'utf8') !== notices) {
  console.error('NOTICES.txt no longer matches the packages: run `npm run notices`.')
  process.exit(1)
}
