export type Later = (task: () => void | Promise<void>) => Promise<void>

/** Tasks run one after another, in the order they came; one that fails doesn't hold up the next. */
export function createLine(): Later {
  let line = Promise.resolve()
  return task => (line = line.then(task).catch(() => {}))
}
