/** Characters: several screens, and well within a frame to lay out. */
const SLICE = 8_000

/**
 * Laying out a long chapter at once would hold up its first picture, and the sound's light with it. So all but the first
 * of these new blocks are hidden, and come a slice a frame. The answer shows them as far as an element that is wanted now.
 */
export function unfold(blocks: readonly HTMLElement[]) {
  let shown = 0

  function showSlice() {
    for (let characters = 0; characters < SLICE && shown < blocks.length; shown++) {
      blocks[shown].hidden = false
      characters += blocks[shown].textContent.length
    }
  }

  function goOn() {
    showSlice()
    if (shown < blocks.length) requestAnimationFrame(() => setTimeout(goOn))
  }

  for (const block of blocks) block.hidden = true
  goOn()

  return (wanted: HTMLElement) => {
    while (shown < blocks.length && wanted.closest('[hidden]')) showSlice()
    // And what comes after it, or it could not be scrolled away from the pane's foot.
    showSlice()
  }
}
