// The chapter's sentences in the Studio. Their elements outlive a reload, and with them the scroll place, a drag under
// way and the ranges that highlights are painted on.

import { h, icon, setDirection } from '../../../shell/kit/elements.ts'
import type { Book } from '../frame/page-state.ts'
import { voiceColor } from '../kit/format.ts'
import { type Chapter, type Line, paragraphsOf, sceneBreak } from '../listen/prose.ts'
import { unfold } from '../listen/unfold.ts'
import { keepChildren } from './part.ts'
import { speakerLabel, tooltipOf } from './tool-words.ts'

/**
 * Draws a chapter as paragraphs of sentence spans, reusing the elements of the previous draw
 * wherever a sentence's text is unchanged. `draw` finds old sentences by id and old paragraphs by
 * key, dresses them, puts them in place and only then swaps in the new maps, which drops what is
 * gone. Each sentence keeps its own text node, which search and dragging use for their ranges.
 * Which ids are selected or lit is held apart from the elements, so that a replaced span can get
 * its classes back.
 */
interface Sentence {
  span: HTMLElement
  /** Without its label. */
  words: Text
  /**
   * What `dress` last applied, joined into one string. It starts empty, which no joined look
   * equals, so a new sentence is dressed at least once.
   */
  look: string
}

interface Paragraph {
  element: HTMLElement
  scene: HTMLElement | null
  sentences: Sentence[]
}

/** Paints ranges under a name, where the platform can. */
export function paintRanges(name: 'xa-hit' | 'xa-hit-on' | 'xa-drag', ranges: readonly Range[]) {
  if (typeof Highlight === 'undefined') return
  const highlight = new Highlight()
  for (const range of ranges) highlight.add(range)
  // Replaces whatever was painted under this name, so an empty list clears it.
  CSS.highlights.set(name, highlight)
}

function dress(sentence: Sentence, line: Line, label: string, colour: string) {
  const [title, marked] = [tooltipOf(line), !!line.take?.mark]
  // Everything that `dress` shows has to be part of this string; a change in something left out
  // would not be drawn.
  const look = [line.status, title, marked, label, colour].join('|')
  if (look === sentence.look) return
  const { span, words } = sentence
  sentence.look = look
  span.title = title
  span.dataset.status = line.status
  span.classList.toggle('marked', marked)
  span.classList.toggle('voiced', !!colour)
  if (colour) span.style.setProperty('--voice', colour)
  // Only the flag and the label stand before the text node. The node itself stays where it is, so
  // ranges inside it remain valid.
  while (words.previousSibling) words.previousSibling.remove()
  if (marked) words.before(icon('flag:fill'))
  if (label) words.before(h('span.speaker', { class: label === '?' && 'guess' }, label))
}

export function chapterText() {
  const element = h('div.tool-sentences')
  let sentences = new Map<string, Sentence>()
  /** By the id of the first sentence; an empty one by its place. */
  let paragraphs = new Map<string, Paragraph>()
  let shown = { cid: '', reveal: unfold([]) }
  const wearing = { selected: [] as readonly string[], lit: [] as readonly string[] }

  function sentenceOf({ id, text }: Line): Sentence {
    const known = sentences.get(id)
    // A changed text gets a new span and text node, even under the same id.
    if (known?.words.data === text) return known
    const words = new Text(text)
    const span = h('span.sentence', { 'data-line': id }, words)
    for (const [name, ids] of Object.entries(wearing)) if (ids.includes(id)) span.classList.add(name)
    return { span, words, look: '' }
  }

  function paragraphOf(key: string, own: Sentence[], blanks: readonly string[]) {
    const paragraph = paragraphs.get(key) ?? { element: h('p'), scene: null, sentences: [] }
    const before = paragraph.sentences
    // Sentences are compared as objects, so a replaced one counts as different. When nothing
    // differs the spans are not touched, as taking them out and back would upset a drag or ranges
    // in them.
    if (own.length !== before.length || own.some((sentence, place) => sentence !== before[place]))
      paragraph.element.replaceChildren(...own.flatMap(({ span }, place) => [blanks[place], span]))
    setDirection(paragraph.element)
    paragraph.sentences = own
    return paragraph
  }

  function draw(chapter: Chapter, { data }: Book) {
    const fullCast = data.settings.mode === 'cast'
    const names = new Map(data.cast.map(({ key, name }) => [key, name]))
    const nameOf = (key: string) => names.get(key) ?? key
    const now = { sentences: new Map<string, Sentence>(), paragraphs: new Map<string, Paragraph>() }

    const children = paragraphsOf(chapter).flatMap(({ opensScene, lines, blanks }, place) => {
      const own = lines.map((line, at) => {
        const sentence = sentenceOf(line)
        const label = fullCast ? speakerLabel(line, lines[at - 1], nameOf) : ''
        dress(sentence, line, label, fullCast && line.voice !== 'narrator' ? voiceColor(line.voice, data.cast) : '')
        now.sentences.set(line.id, sentence)
        return sentence
      })
      // An empty paragraph in fourth place gets the key “#3”.
      const key = lines[0]?.id ?? `#${place}`
      const paragraph = paragraphOf(key, own, blanks)
      now.paragraphs.set(key, paragraph)
      // An existing scene break is reused, and a new one is made only when the paragraph starts to
      // open a scene.
      paragraph.scene = opensScene ? (paragraph.scene ?? sceneBreak()) : null
      return paragraph.scene ? [paragraph.scene, paragraph.element] : [paragraph.element]
    })
    // Made once per chapter and kept through its redraws, so a reload does not start the unfolding
    // again.
    if (shown.cid !== chapter.id) shown = { cid: chapter.id, reveal: unfold(children) }
    keepChildren(element, children)
    sentences = now.sentences
    paragraphs = now.paragraphs
  }

  return {
    element,
    draw,
    /** Laid out, so that it can be measured. */
    spanOf(id: string) {
      const span = sentences.get(id)?.span
      if (span) shown.reveal(span)
      return span
    },
    wordsOf: (id: string) => sentences.get(id)?.words,
    /** Only these sentences have that look from now on. */
    wear(name: keyof typeof wearing, ids: readonly string[]) {
      // The old list is cleared first, so that an id in both lists ends up with the class. Ids
      // without a sentence are passed over but still kept, for `sentenceOf` to apply later.
      for (const id of wearing[name]) sentences.get(id)?.span.classList.remove(name)
      for (const id of ids) sentences.get(id)?.span.classList.add(name)
      wearing[name] = ids
    },
  }
}

export type ChapterText = ReturnType<typeof chapterText>
