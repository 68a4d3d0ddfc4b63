/**
 * For two places in two lists, how much the rest of both has in common, in the same order. Each entry counts as one, or
 * as much as `worth` says.
 */
export function sharedAfter(a: readonly string[], b: readonly string[], worth = (_: string) => 1) {
  const width = b.length + 1
  const shared = new Uint16Array((a.length + 1) * width)
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--)
      shared[i * width + j] =
        a[i] === b[j]
          ? shared[(i + 1) * width + j + 1] + worth(a[i])
          : Math.max(shared[(i + 1) * width + j], shared[i * width + j + 1])
  return (i: number, j: number) => shared[i * width + j]
}
