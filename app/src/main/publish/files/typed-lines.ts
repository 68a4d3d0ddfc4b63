// Whoever pastes a chapter from Word brings its paragraphs a line each, without blank lines between them.

/** Text that was broken at a fixed width has no line as long as this. */
const LONG = 120
/** More blank lines than this share of the others part paragraphs, and no scenes. */
const MOST_BREAKS = 1 / 4

/**
 * How a text's lines are meant: whether each is a paragraph of its own, and whether a blank line is then a scene break.
 * Most of them have to stand together around a long one: a few lines alone, such as a verse or an address, say nothing.
 */
export function meantLines(lines: readonly string[]) {
  let [all, together, gaps] = [0, 0, 0]
  let [block, hasLong] = [0, false]
  const end = () => {
    if (block) gaps++
    if (block > 1 && hasLong) together += block
    block = 0
    hasLong = false
  }
  for (const line of lines) {
    if (!line) {
      end()
      continue
    }
    all++
    block++
    hasLong ||= line.length >= LONG
  }
  end()
  const areParagraphs = together * 2 > all
  return { areParagraphs, haveBreaks: areParagraphs && gaps - 1 <= all * MOST_BREAKS }
}
