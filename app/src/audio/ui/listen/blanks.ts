/**
 * What stands before each piece of a paragraph in the book: no blank between a closing quote and its comma, or in Japanese.
 */
export function blanksBefore(paragraph: string, pieces: readonly string[]) {
  let end = 0
  return pieces.map(piece => {
    const at = paragraph.indexOf(piece, end)
    const follows = at === end
    if (at >= 0) end = at + piece.length
    return follows ? '' : ' '
  })
}
