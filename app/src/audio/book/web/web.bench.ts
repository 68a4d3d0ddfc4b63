import { apart } from './apart.ts'

const MB = 1024 * 1024
const WORDS = 'the lamp went out and nobody on the quay said a word about it until the ferry had gone'.split(' ')
const sentence = (n: number) => `${WORDS.slice(n % 7).join(' ')} ${n}.`

function fill(size: number, piece: (n: number) => string) {
  let text = ''
  for (let n = 0; text.length < size; n++) text += piece(n)
  return text
}
const paragraph = (n: number) => `<p>“${sentence(n)}” ${sentence(n + 1)} <i>${sentence(n + 3)}</i></p>\n`
const page = (body: string) => `<!doctype html><title>The Long Road - Chapter 1</title><body>${body}</body>`

const PAGES = {
  'a chapter in its story box': () =>
    page(`<h1>Chapter 1</h1><div class="chapter-content">${fill(7 * MB, paragraph)}</div>`),
  'a whole book without one': () =>
    page(fill(7 * MB, n => (n % 200 ? paragraph(n) : `<h2>Chapter ${n / 200 + 1}</h2>\n${paragraph(n)}`))),
  'a list of chapters': () =>
    page(
      `<ul class="chapter-list">${fill(7 * MB, n => `<li><a href="/book/chapter-${n}">Chapter ${n}: ${sentence(n)}</a></li>\n`)}</ul>`,
    ),
}

await apart.text('<p>The thread starts</p>')
for (const [name, make] of Object.entries(PAGES)) {
  const html = make()
  const started = performance.now()
  const { chapters } = await apart.page(html, 'https://stories.example/book/1')
  const size = chapters.reduce((sum, { text }) => sum + text.length, 0)
  console.log(`7 MB, ${name} (${Math.round(size / 1000)} kB of text): ${Math.round(performance.now() - started)} ms`)
}
const started = performance.now()
const { links } = await apart.list(PAGES['a list of chapters'](), 'https://stories.example/book/1')
console.log(`7 MB, its ${links.length} links put in order: ${Math.round(performance.now() - started)} ms`)
console.log(`memory at most: ${Math.round(process.resourceUsage().maxRSS / 1024)} MB`)
