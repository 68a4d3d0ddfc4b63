import { timeOf } from '../../common/time.ts'

// Made once: a formatter costs more than the whole card that shows its date.
const thisYear = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short' })
const otherYear = new Intl.DateTimeFormat(undefined, { day: 'numeric', month: 'short', year: 'numeric' })

function dateIn(time: number, now: number, locale?: string) {
  const date = new Date(time)
  const year = date.getFullYear() === new Date(now).getFullYear() ? undefined : 'numeric'
  if (locale) return date.toLocaleDateString(locale, { day: 'numeric', month: 'short', year })
  return (year ? otherYear : thisYear).format(date)
}

/** Day and short month, with the year unless it is this one; '' when it is no date. For the person, without a `locale`. */
export function shortDate(when: unknown, locale?: string) {
  const time = timeOf(when)
  return Number.isFinite(time) ? dateIn(time, Date.now(), locale) : ''
}

/** How long ago, in words. Texts without a zone are UTC; '' when it is no date. */
export function ago(when: unknown, now = Date.now()) {
  const time = timeOf(when)
  if (!time || !Number.isFinite(time)) return ''
  const seconds = Math.max(0, (now - time) / 1000)
  const hours = Math.round(seconds / 3600)
  const days = Math.round(seconds / 86_400)
  if (seconds < 90) return 'just now'
  if (seconds < 3600) return `${Math.round(seconds / 60)} min ago`
  if (seconds < 86_400) return hours === 1 ? '1 hour ago' : `${hours} hours ago`
  if (seconds < 1_209_600) return days === 1 ? 'yesterday' : `${days} days ago`
  return dateIn(time, now)
}

/** '' when the account has no name, or an address in its place. */
export function firstName(account: { name?: string | null } | null | undefined) {
  const name = (account?.name ?? '').trim()
  return name.includes('@') ? '' : name.split(/\s+/)[0]
}
