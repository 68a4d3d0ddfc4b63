// Reads the author's wishes for the lettering out of their own words.

import { QF_COVER_FONTS } from '../cover-fonts.ts'
import { clausesOf } from '../plain-words.ts'
import type { Effect } from './tables.ts'

export interface Wishes {
  palette?: string
  template?: string
  /** Where the title should be. */
  position?: 'top' | 'bottom'
  effect?: Effect
  /** The title in capitals, or not. */
  upper?: boolean
  /** The title's kind of typeface. */
  kind?: 'serif' | 'sans'
  titleFont?: string
}

/** Whole words of a note in lower case. The first rule that sets a key wins. */
const NOTE_RULES: readonly [words: RegExp, sets: Wishes][] = [
  [/gold|golden|metallic/, { palette: 'gold' }],
  [/silver|chrome|steel/, { palette: 'silver' }],
  [/(?<!warm )white/, { palette: 'white' }],
  [/red|crimson|scarlet/, { palette: 'red' }],
  [/blood/, { palette: 'blood' }],
  [/yellow/, { palette: 'yellow' }],
  [/blue|icy|ice|cyan|teal/, { palette: 'ice' }],
  [/pink|rose|blush/, { palette: 'rose' }],
  [/green|emerald/, { palette: 'emerald' }],
  [/purple|violet|lilac/, { palette: 'violet' }],
  [/orange|sunset|fiery|fire/, { palette: 'sunset' }],
  [/neon/, { palette: 'neon', effect: 'glow' }],
  [/(?:black|dark) (?:text|letters|lettering|title|words)/, { palette: 'ink' }],
  [/cream|ivory|warm white/, { palette: 'ivory' }],
  [/script|cursive|handwritten|hand-written|calligraph\w*|flowing/, { template: 'script' }],
  [/huge|massive|big|bold|large|loud|strong/, { template: 'impact' }],
  [/minimal|minimalist|simple|small|quiet|subtle|understated/, { template: 'minimal' }],
  [/banner|band|strip|box|ribbon/, { template: 'band' }],
  [/frame|framed|border/, { template: 'framed' }],
  [/stack|stacked/, { template: 'stack' }],
  [/fun|playful|bouncy|cartoon\w*|comic/, { template: 'playful' }],
  [/wide|spaced|futuristic|tech/, { template: 'horizon' }],
  [/left|left-aligned|modern/, { template: 'rail' }],
  [/elegant|classic|classical|traditional|timeless/, { template: 'classic' }],
  [/centre|center|centred|centered|middle/, { template: 'center' }],
  [/bottom|below|lower|foot/, { position: 'bottom' }],
  [/top|above|upper/, { position: 'top' }],
  [/glow\w*/, { effect: 'glow' }],
  [/outline\w*/, { effect: 'outline' }],
  [/no shadow|flat/, { effect: 'none' }],
  [/3-?d/, { effect: 'pop' }],
  [/lower case|lowercase|small letters|not (?:in )?(?:caps|capitals)/, { upper: false }],
  [/upper case|uppercase|capitals|all caps|caps/, { upper: true }],
  [/(?<!sans[- ])serif/, { kind: 'serif' }],
  [/sans|sans-serif|clean/, { kind: 'sans' }],
  [/gothic|medieval|blackletter/, { titleFont: 'Pirata One' }],
  [/typewriter|typed/, { titleFont: 'Special Elite' }],
  [/art deco|deco|1920s|gatsby/, { titleFont: 'Limelight' }],
  [/thin|light|delicate/, { titleFont: 'Italiana' }],
]

const says = (note: string, words: RegExp) => new RegExp(`(?<!\\w)(?:${words.source})(?!\\w)`).test(note)

/** A typeface called by its name. "Cinzel Decorative" doesn't name Cinzel. */
function namedFace(note: string) {
  const names = QF_COVER_FONTS.map(({ family }) => ` ${family.toLowerCase()}`)
  const isNamed = (name: string) => {
    for (let at = note.indexOf(name); at >= 0; at = note.indexOf(name, at + 1)) {
      const longer = names.some(
        other => other.length > name.length && other.startsWith(name) && note.startsWith(other, at),
      )
      if (!longer && /[ ,]/.test(note.charAt(at + name.length))) return true
    }
    return false
  }
  return QF_COVER_FONTS[names.findIndex(isNamed)]?.family
}

/** "It should stand out against the red sky" asks for no red. */
const GROUND = /(?<=\bstand(?:s|ing)? out\b[^,;.!?\n]*) (?:against|from)\b[^,;.!?\n]*/gi

export function fromNote(text = ''): Wishes {
  const wish = text.replace(GROUND, '')
  const clauses = clausesOf(wish)
  // "No gold" asks for no gold; two rules know what else a "no" can mean.
  const asked = clauses.filter(({ refuses, text }) => !refuses || /no shadow|not (?:in )?(?:caps|capitals)/.test(text))
  const note = asked.length < clauses.length ? asked.map(({ text }) => text).join(', ') : wish.toLowerCase()
  const matched = NOTE_RULES.filter(([words]) => says(note, words)).map(([, sets]) => sets)
  const wishes: Wishes = Object.assign({}, ...matched.reverse())
  const titleFont = namedFace(` ${note} `) ?? wishes.titleFont
  return titleFont ? { ...wishes, titleFont } : wishes
}
