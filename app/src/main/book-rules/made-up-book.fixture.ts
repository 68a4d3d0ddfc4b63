const WORDS =
  'the a of and to in was her his she he that with for on at from but not as had were into over under through river road house door window light night morning hand voice table coat stone water garden letter ship captain lantern silver quiet narrow heavy open walked looked turned carried opened closed waited listened remembered followed crossed reached held kept found left took gave color grey towards slowly softly perhaps always'.split(
    ' ',
  )
const NAMES = ['Elara', 'Tobias', 'Marisa', 'Odile', 'Henrik', 'Marsh', 'Okafor']

/** A made-up book that is the same in every run. */
export function madeUpBook(chapters: number, words: number) {
  let seed = 7
  const below = (n: number) => {
    seed = (Math.imul(seed, 1_103_515_245) + 12_345) >>> 0
    return (seed >>> 8) % n
  }
  const pick = <T>(list: readonly T[]) => list[below(list.length)]
  const sentence = (length: number) => {
    const parts = Array.from({ length }, () => (below(30) ? pick(WORDS) : pick(NAMES)))
    const text = parts.join(' ').replace(/ (?=\w+ \w+$)/, below(6) ? ' ' : '; ')
    return text[0].toUpperCase() + text.slice(1) + pick(['.', '.', '.', '?', '!', '…'])
  }
  return Array.from({ length: chapters }, (_, n) => {
    const paragraphs: string[] = []
    for (let written = 0; written < words; ) {
      const lengths = Array.from({ length: 1 + below(6) }, () => 4 + below(18))
      written += lengths.reduce((sum, length) => sum + length, 0)
      const text = lengths.map(sentence).join(' ')
      paragraphs.push(
        below(3) ? text : `“${text.slice(0, -1)},” ${pick(['he', 'she'])} ${pick(['said', 'whispered'])}.`,
      )
    }
    return { title: `Chapter ${n + 1}: ${pick(WORDS)}`, text: paragraphs.join('\n\n') }
  })
}
