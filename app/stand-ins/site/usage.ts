// The site's counter of anonymous usage. It keeps a list of events of its own, and turns down a batch that says more.

import { isRecord } from '../../src/common/values.ts'
import { type Json, json, type Routes } from './http.ts'
import type { Services } from './services.ts'

/**
 * Labels each event may carry, split at spaces. An empty string splits into one empty label, so
 * such an event fits only without a label.
 */
const LABELS: Record<string, string> = {
  app_open: '',
  session: '',
  book_new: 'paste file web text_app library other',
  cast: '',
  voice: 'starter cloned designed other',
  recorded: 'qwen kokoro other',
  check: '',
  translate: '',
  export: 'mp3 m4b wav zip other',
  library: 'save get share audio',
  signin: 'browser code skipped out',
  download: 'voices engine listener other',
  hardware: 'cpu cuda metal other',
  memory_low: 'refused stepped_down stopped',
  update: 'checked available downloaded installed',
  app_error: 'main renderer engine export download other',
  page_crash: 'crashed oom killed other',
  feedback: 'idea problem praise other',
  usage_off: '',
}

/**
 * Longest text by field. A length compared with the undefined of an unlisted field gives false, so
 * the report is refused.
 */
const REPORT_LENGTHS: Record<string, number> = { kind: 8, message: 400, screen: 40, stack: 1_200, detail: 300 }
const KEPT = 500

/** The newest of what was counted. */
export const counted = ({ store }: Pick<Services, 'store'>) =>
  store('usage', () => ({ events: [] as Json[], errors: [] as Json[] }))

const isCount = ([name, n]: [string, unknown]) =>
  /^n[1-4]$/.test(name) && Number.isInteger(n) && Number(n) >= 1 && Number(n) <= 1_000_000

/**
 * What is left beside `e` and `l` must be counts, so an unknown field refuses the event. { e:
 * 'export', l: 'mp3', n1: 3 } fits; without `l` it does not, as 'export' has no empty label.
 */
const isEvent = ({ e, l = '', ...numbers }: Json) =>
  Object.hasOwn(LABELS, String(e)) &&
  LABELS[String(e)].split(' ').includes(String(l)) &&
  Object.entries(numbers).every(isCount)

const isReport = (report: Json) =>
  LABELS.app_error.split(' ').includes(String(report.kind)) &&
  Object.entries(report).every(([name, text]) => typeof text === 'string' && text.length <= REPORT_LENGTHS[name])

/**
 * isRecord comes first, since `fits` takes the item apart. An empty list passes.
 */
const isListOf = (list: unknown, most: number, fits: (item: Json) => boolean): list is Json[] =>
  Array.isArray(list) && list.length <= most && list.every(item => isRecord(item) && fits(item))

export function usage(services: Services): Routes {
  const held = counted(services)
  return {
    'POST /api/xa-app-metrics.php'({ fields: { install, events, errors = [], ...more } }) {
      const isPlain = /^([0-9a-f]{16})?$/.test(String(install)) && !Object.keys(more).length
      // One bad item turns down the whole batch before anything is kept.
      if (!isPlain || !isListOf(events, 50, isEvent) || !isListOf(errors, 5, isReport))
        return json({ success: false, error: 'That is no batch of counts.' }, 400)
      // With 480 events held and 50 sent, the 30 oldest go.
      held.events = [...held.events, ...events].slice(-KEPT)
      held.errors = [...held.errors, ...errors].slice(-KEPT)
      return json({ success: true })
    },
  }
}
