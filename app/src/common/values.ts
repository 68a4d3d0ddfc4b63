// Values of unknown origin: a page's request, a service's answer, a stored file.

/** An object with named members: neither null nor a list. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The record itself; an empty one for anything else. */
export const recordOf = (value: unknown) => (isRecord(value) ? value : {})

/** The list itself; an empty one for anything else. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The text itself; '' for anything else. */
export const stringOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** `low` wins when it lies above `high`; NaN stays NaN. */
export const clamp = (n: number, low: number, high: number) => Math.max(low, Math.min(high, n))

export const tenths = (n: number) => Math.round(n * 10) / 10
export const hundredths = (n: number) => Math.round(n * 100) / 100
