// Days, numbers and money in the person's own way of writing them.

export const grouped = (count: number) => count.toLocaleString()

export const counted = (count: number, one: string, many = `${one}s`) => `${grouped(count)} ${count === 1 ? one : many}`

/** At noon, local time, so that it is the same day in every time zone; null when it is no day. */
export function noonOf(day: string) {
  const noon = new Date(`${day}T12:00:00`)
  return Number.isNaN(noon.getTime()) ? null : noon
}

/** Today where the person is: in UTC it may be yesterday or tomorrow. */
export function today() {
  const now = new Date()
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 10)
}

/** With the year only when it is not this one. */
export function when(day: string, locale?: string) {
  const noon = noonOf(day)
  const year = noon?.getFullYear() === new Date().getFullYear() ? undefined : 'numeric'
  return noon?.toLocaleDateString(locale, { weekday: 'short', day: 'numeric', month: 'short', year }) ?? ''
}

export function money(amount: number | null | undefined, currency?: string, language?: string) {
  const sum = Number(amount) || 0
  try {
    return sum.toLocaleString(language, { style: 'currency', currency: currency || 'USD' })
  } catch {
    return `${sum.toFixed(2)} ${currency}`
  }
}

/** Currencies are never added up: the largest amount stands for all. */
export function soldLine(units: number, royalty: Record<string, number>) {
  const [largest, ...more] = Object.entries(royalty)
    .filter(([, amount]) => Math.abs(amount) >= 0.005)
    .sort(([, a], [, b]) => b - a)
  const sold = `${units.toLocaleString()} sold`
  if (!largest) return sold
  const [currency, amount] = largest
  const sum = currency ? money(amount, currency) : String(Math.round(amount * 100) / 100)
  return `${sold} · ${sum}${more.length ? ` + ${more.length} more` : ''}`
}
