// The page's texts, said the suite's way. What a person typed or drew is left alone.

import { byId, find, findAll, inStudio, oneTimer, stepName } from './kit.ts'

type Words = readonly (readonly [RegExp, string])[]

const HOSTED_AI = [/\bXandrel AI\b/g, 'Quillane Forge AI'] as const
const CHIP_WORDS: Words = [HOSTED_AI, [/\bLocal AI\b/g, 'On this computer']]
const BRAND_WORDS: Words = [HOSTED_AI, [/\bXandrel (?:Manga|Text)(?: Comic Studio)?\b/g, 'Quillane Forge']]

const BRAND_SKIP =
  'textarea, input, select, script, style, svg, canvas, [contenteditable]:not([contenteditable="false" i])'
const STUDIO_ZONES =
  'dialog, [role="dialog"], [role="menu"], .xt-mgc-studio-bar, #xt-mgc-studio-bar, .xt-ob, .toast, .xt-toast'

const AT_MOST_EVERY = 300
const CATCH_UP_AFTER = 320

const said = (text: string, words: Words) => words.reduce((now, [from, to]) => now.replace(from, to), text)

function reword(node: Text, words: Words) {
  const text = said(node.data, words)
  if (text !== node.data) node.data = text
}

function* textsIn(element: Element) {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) if (texts.currentNode instanceof Text) yield texts.currentNode
}

export function chipWords() {
  for (const chip of findAll('.xm-ai-btn')) {
    for (const node of textsIn(chip)) reword(node, CHIP_WORDS)
    const tooltip = said(chip.title, CHIP_WORDS)
    if (tooltip !== chip.title) chip.title = tooltip
  }
}

let lastRun = Number.NEGATIVE_INFINITY
const laterRun = oneTimer(brandWords)

export function brandWords() {
  if (!document.body) return
  if (performance.now() - lastRun < AT_MOST_EVERY) {
    if (!laterRun.isRunning()) laterRun.start(CATCH_UP_AFTER)
    return
  }
  lastRun = performance.now()
  // A screen reader begins with it.
  const title = said(document.title, BRAND_WORDS)
  if (title !== document.title) document.title = title
  for (const zone of inStudio() ? findAll(STUDIO_ZONES) : [document.body])
    for (const node of textsIn(zone))
      if (node.data.includes('Xandrel') && !node.parentElement?.closest(BRAND_SKIP)) reword(node, BRAND_WORDS)
}

/** The list is "My comics" in the suite's sidebar, and the suite's Library holds more than comics. */
export function placeWords() {
  for (const name of [find('h1.xmd-title'), find('#ps-your-manga .xt-mgc-studio-more__item-label')])
    if (name?.textContent?.trim() === 'Your manga') name.textContent = 'My comics'
  const shelf = byId('xmd-shelf-h')?.firstChild
  if (shelf instanceof Text && shelf.data.trim() === 'Library') shelf.data = 'Comics '
}

export function chatTick() {
  if (!byId('xtSupportChat')) return
  const title = byId('xtSupportChatTitle')?.firstChild
  if (title instanceof Text && !title.data.includes('Help')) title.data = 'Help '
  const status = byId('xtSupportChatStatus')
  if (status && /Xandrel (?:Text|Manga)|the site/i.test(status.textContent ?? ''))
    status.textContent = 'Ask about Quillane Forge: the studio, Local AI, credits, or a problem.'
  const label = byId('xtSupportChatPageLabel')
  if (label && /Xandrel (?:Text|Manga)|Zede DI David/i.test(label.textContent ?? ''))
    label.textContent = `Quillane Forge · ${stepName()}`
}
