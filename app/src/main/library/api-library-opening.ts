/** Where a text of at most `max` characters may end: after a paragraph, else a sentence, else a word. */
export function openingOf(text: string, max: number) {
  const whole = text
    .replace(/\r\n?/g, '\n')
    .replace(/(?<![ \t])[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  if (whole.length <= max) return whole
  const cut = whole.slice(0, max)
  const paragraph = cut.lastIndexOf('\n\n')
  if (paragraph > max * 0.5) return cut.slice(0, paragraph).trim()
  const sentence = Math.max(...['. ', '.\n', '” ', '? ', '! '].map(end => cut.lastIndexOf(end)))
  if (sentence > max * 0.5) return cut.slice(0, sentence + 1).trim()
  const word = /\s\S*$/.exec(cut.slice(-2000))
  return (word ? cut.slice(0, cut.length - word[0].length) : cut).trim()
}
