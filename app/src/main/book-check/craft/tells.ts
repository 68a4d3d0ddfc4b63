import { type Draft, hitsIn, pastAllowance } from './draft.ts'

export interface Tell {
  pattern: RegExp
  /** Uses that a book of 100,000 words may hold. */
  allowed: number
  label: string
}

const tell = (words: string, allowed: number, label = words): Tell => ({
  pattern: new RegExp(`\\b(?:${words})\\b`, 'gi'),
  allowed,
  label,
})

/** The pet words and phrases of writing models. One use is never told of: the whole book counts. */
export const TELLS: readonly Tell[] = [
  tell('marrow', 2),
  tell('thrum(?:s|med|ming)?', 3, 'thrum'),
  tell('rhythmic(?:al|ally)?', 4, 'rhythmic'),
  tell('resonan(?:t|ces?)', 4, 'resonance'),
  tell('vibrat(?:ed|ing|ions?|es)', 6, 'vibrated'),
  tell('lattice', 2),
  tell('jagged', 4),
  tell('sterile', 3),
  tell('visceral', 2),
  tell('ozone', 3),
  tell('obsidian', 2),
  tell('tapestr(?:y|ies)', 1, 'tapestry'),
  tell('testament', 1),
  tell('symphon(?:y|ies)', 1, 'symphony'),
  tell('intricate(?:ly)?', 3, 'intricate'),
  tell('ethereal', 1),
  tell('cacophon(?:y|ous)', 1, 'cacophony'),
  tell('kaleidoscop(?:e|ic)', 1, 'kaleidoscope'),
  tell('labyrinth(?:ine)?', 2, 'labyrinth'),
  tell('delv(?:e[ds]?|ing)', 1, 'delve'),
  tell('palpabl[ey]', 1, 'palpable'),
  tell('unwavering', 1),
  tell('meticulous(?:ly)?', 3, 'meticulous'),
  tell("predator(?:['’]s|y)", 3, 'predator’s'),
  tell('profound(?:ly)?', 3, 'profound'),
  tell('primal', 2),
  tell('liminal', 1),
  tell('silhouette[ds]?', 3, 'silhouette'),
  tell('shimmer(?:ed|ing|s)?', 4, 'shimmer'),
  tell('metallic tang', 1),
  tell('(?:deep )?(?:in|into) (?:his|her|their|my) (?:very )?(?:bones|marrow)', 3, 'in his bones'),
  tell('deep in (?:his|her|their) (?:chest|gut|belly|core)', 3, 'deep in his chest'),
  tell('a low (?:hum|drone|thrum)', 4, 'a low hum'),
  tell('the weight of', 6),
  tell('it was as if', 3),
  tell('as if the (?:very )?(?:air|world|ship|room|universe) itself', 1, 'as if the air itself'),
  tell('a (?:sense|mix|mixture|blend) of', 5, 'a sense of'),
  tell("(?:couldn['’]t|could not) help but", 1, 'couldn’t help but'),
  tell('let out a (?:slow |long |shaky )?breath', 3, 'let out a breath'),
  tell('the ghost of a smile', 1),
  tell('a flicker of', 3),
  tell('something (?:shifted|ancient)', 2, 'something shifted'),
  tell('the silence stretched', 1),
  tell('barely above a whisper', 1),
  tell('sent (?:a )?shivers? down', 1, 'a shiver down the spine'),
  tell('(?:his|her) jaw (?:tightened|clenched|set)', 3, 'his jaw tightened'),
  tell("(?:he|she) didn['’]t (?:just|merely) \\w+", 2, 'he didn’t just…'),
  tell(
    "(?:(?:was|is|were)(?:n['’]t)?) (?:not )?(?:just|merely|simply|only) (?:an? |the )?[^.;:!?\\n]{1,50}[;,—–-]+\\s*(?:it|this|that|he|she|they) (?:was|is|were)",
    2,
    'it wasn’t just X; it was Y',
  ),
]

/** So many findings are made for one row. */
const MOST = 150

/** Pet words used more often than a book of this length bears. */
export function machineWords(draft: Draft) {
  const factor = Math.max(1, draft.words / 100_000)
  for (const { pattern, allowed, label } of TELLS) {
    const hits = hitsIn(draft, pattern)
    const kept = Math.max(1, Math.round(allowed * factor))
    let told = 0
    for (const { chapter, at, words } of pastAllowance(hits, kept, Math.floor)) {
      const why = `“${label}” is used ${hits.length} times in the book`
      const finding = draft.onSentence('tell', chapter, at, why, { soft: true, hint: `say it without “${words}”` })
      if (finding && ++told === MOST) break
    }
  }
}
