// Times, sizes and counts in the page's words.

export { percent } from '../../../common/records/recorded-share.ts'

type Amount = number | null | undefined

export const MB = 1024 ** 2
export const GB = 1024 ** 3

// Made once: a formatter costs more than the row that shows its figure.
const numbers = new Intl.NumberFormat()
const dates = new Intl.DateTimeFormat()

const wholeSeconds = (seconds: Amount) => Math.max(0, Math.round(seconds || 0))
const twoDigits = (n: number) => String(n).padStart(2, '0')

/** "1:15", "1:02:05". */
export function fmtTime(seconds: Amount) {
  const all = wholeSeconds(seconds)
  const [hours, minutes] = [Math.floor(all / 3600), Math.floor(all / 60) % 60]
  return `${hours ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(all % 60)}`
}

/** "59 s", "3 min", "1 h 30 min". */
export function fmtDur(seconds: Amount) {
  const all = wholeSeconds(seconds)
  if (all < 60) return `${all} s`
  const minutes = Math.round(all / 60)
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`
}

export const fmtNum = (n: Amount) => numbers.format(n || 0)

export const gb = (bytes: number) => `${(bytes / GB).toFixed(bytes > 10 * GB ? 0 : 1)} GB`

/** `time` is in ms; '' when it is no time. */
export function ago(time: number, now = Date.now()) {
  if (Number.isNaN(new Date(time).getTime())) return ''
  const seconds = (now - time) / 1000
  if (seconds < 60) return 'just now'
  if (seconds < 3600) return `${Math.round(seconds / 60)} min ago`
  return seconds < 86_400 ? `${Math.round(seconds / 3600)} h ago` : dates.format(time)
}

/** Between these marks, an Arabic or Hebrew name doesn't draw the figure after it to its other side. */
const apart = (fact: unknown) => (/[\u0590-\u08ff]/.test(String(fact)) ? `\u2068${fact}\u2069` : fact)

/** The facts that there are, on one line: "Ada Quill · 3 chapters". */
export const dotted = (...facts: (string | number | false | null | undefined)[]) =>
  facts.filter(Boolean).map(apart).join(' · ')

const VOICE_COLORS = [
  '#d97706',
  '#2563eb',
  '#db2777',
  '#16a34a',
  '#7c3aed',
  '#0891b2',
  '#dc2626',
  '#65a30d',
  '#c026d3',
  '#0d9488',
  '#ea580c',
  '#4f46e5',
]

export function voiceColor(key: string, cast: readonly { key: string }[]) {
  if (key === 'narrator') return 'transparent'
  const place = cast.findIndex(member => member.key === key)
  return VOICE_COLORS[Math.max(0, place) % VOICE_COLORS.length]
}
