import { openPanel, tellChange } from './panel.ts'

const STYLE = `
  .head { display: flex; align-items: center; justify-content: space-between; padding: 2px }
  .days { display: grid; grid-template-columns: repeat(7, 1fr); text-align: center }
  .name { font-size: 0.8em; opacity: 0.7; padding: 4px }
  .now { background: Highlight; color: HighlightText }`

const DAY_MS = 86_400_000
const text = (date: Date) => date.toISOString().slice(0, 10)

function firstWeekday() {
  const locale = new Intl.Locale(navigator.language) as Intl.Locale & { getWeekInfo?: () => { firstDay: number } }
  return (locale.getWeekInfo?.().firstDay ?? 1) % 7
}

/** The calendar of a date field. Days are counted in UTC, so that none is twice as long or missing. */
export function openCalendar(field: HTMLInputElement) {
  const given = field.valueAsDate ?? new Date(Date.now() - new Date().getTimezoneOffset() * 60_000)
  let year = given.getUTCFullYear()
  let month = given.getUTCMonth()
  const first = firstWeekday()
  const names = new Intl.DateTimeFormat(undefined, { weekday: 'short', timeZone: 'UTC' })
  const heading = new Intl.DateTimeFormat(undefined, { month: 'long', year: 'numeric', timeZone: 'UTC' })

  const button = (label: string, press: () => void) => {
    const made = document.createElement('button')
    made.type = 'button'
    made.textContent = label
    made.onclick = press
    return made
  }

  const panel = openPanel(field, STYLE, content => {
    content.onmousedown = event => event.preventDefault()
    const draw = () => {
      const start = new Date(Date.UTC(year, month, 1))
      const turn = (by: number) => {
        const next = new Date(Date.UTC(year, month + by, 1))
        year = next.getUTCFullYear()
        month = next.getUTCMonth()
        draw()
      }
      const head = document.createElement('div')
      head.className = 'head'
      head.append(
        button('‹', () => turn(-1)),
        heading.format(start),
        button('›', () => turn(1)),
      )
      const days = document.createElement('div')
      days.className = 'days'
      const blanks = (start.getUTCDay() - first + 7) % 7
      for (let at = 0; at < 7; at++) {
        const name = document.createElement('span')
        name.className = 'name'
        name.textContent = names.format(new Date(start.getTime() + (at - blanks) * DAY_MS))
        days.append(name)
      }
      for (let at = 0; at < blanks; at++) days.append(document.createElement('span'))
      for (let day = start; day.getUTCMonth() === month; day = new Date(day.getTime() + DAY_MS)) {
        const value = text(day)
        const made = button(String(day.getUTCDate()), () => {
          const changed = field.value !== value
          field.value = value
          panel.close()
          if (changed) tellChange(field, 'input', 'change')
        })
        if (value === field.value) made.className = 'now'
        // No disabled button: pressing one would take the focus from the field, and the calendar with it.
        if ((field.min !== '' && value < field.min) || (field.max !== '' && value > field.max)) {
          made.className = 'off'
          made.onclick = null
        }
        days.append(made)
      }
      content.replaceChildren(head, days)
    }
    draw()
  })
}
