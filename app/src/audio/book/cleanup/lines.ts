/** The runs of lines that are not blank; a line of only spaces and tabs is blank. */
export function blocksOf(text: string) {
  const blocks: string[][] = []
  let open = false
  for (const line of text.split('\n')) {
    const blank = /^[ \t]*$/.test(line)
    if (!blank && open) blocks.at(-1)!.push(line)
    else if (!blank) blocks.push([line])
    open = !blank
  }
  return blocks
}
