const { freeze, values } = Object

/** What a bridge exposes, so that the page can't alter it. */
export function deeplyFrozen(value: unknown): unknown {
  if (value === null || (typeof value !== 'object' && typeof value !== 'function')) return value
  if (ArrayBuffer.isView(value)) return value
  for (const entry of values(value)) deeplyFrozen(entry)
  return freeze(value)
}
