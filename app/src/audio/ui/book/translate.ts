// A copy of a book in another language, made by the text AI. Its card stays among the toasts wherever the person goes.

import { isCancelled, messageOf } from '../../../common/errors.ts'
import { btn, h, icon } from '../../../shell/kit/elements.ts'
import type { ActivityJob } from '../../host/activity.ts'
import type { AudioAnswer } from '../../host/table.ts'
import { type Book, showsBook } from '../frame/page-state.ts'
import { bar, field, listBox, pick, setBar } from '../kit/controls.ts'
import { dotted, percent } from '../kit/format.ts'
import { A } from '../kit/lib.ts'
import { enginesNow } from './engines.ts'

type Languages = AudioAnswer<'project.languages'>
type TextAi = AudioAnswer<'ai.state'>

/** A bar that shows something has begun. */
const BEGUN = 2

async function offered(languages: Languages, { data: { settings } }: Book) {
  const engines = await enginesNow()
  const engine = engines?.local.find(({ id }) => id === settings.engine)
  const isRead = (code: string) => !engine || engine.languages.includes('*') || engine.languages.includes(code)
  return languages
    .filter(([code]) => code !== (settings.lang || 'en'))
    .map(([code, name]) => [code, isRead(code) ? name : `${name} (not read by ${engine?.name})`] as const)
}

function costWords({ route, label }: TextAi, { chapters }: Book) {
  const words = A.fmtNum(chapters.reduce((sum, chapter) => sum + chapter.words, 0))
  const cost =
    route === 'local'
      ? ' take a while on this computer (often an hour or more for a novel); you can keep working meanwhile.'
      : ` are sent to ${label || 'your AI provider'}, paid with your key.`
  return `Translated by ${label || 'your Text AI'}. ${words} words${cost}`
}

async function askLanguage(book: Book, languages: Languages, ai: TextAi) {
  const list = listBox(await offered(languages, book), { autofocus: true })
  if (!showsBook(book.id)) return null
  return A.modal<string>({
    title: 'Translate the book',
    icon: 'languages',
    body: [
      h(
        'p.dim',
        `A new copy of “${book.data.title}” is made in the language you choose, with the same chapters, cast and voices. This book stays as it is.`,
      ),
      field('Language', pick(list), costWords(ai, book)),
      h(
        'small.dim',
        'Qwen voices read 10 languages; Edge’s multilingual voices read most. Check a chapter before recording it all: machine translation can miss.',
      ),
    ],
    buttons: [{ label: 'Cancel' }, { label: 'Translate', kind: 'primary', value: () => list.value }],
  })
}

/** Answers the function that takes it away. */
function progressCard(title: string, paused = false, said = 'Starting…') {
  const line = h('small.dim', said)
  const progress = bar(BEGUN, title)
  const pause = btn('sm', null, paused ? 'Carry on' : 'Pause', switchPause)
  let stopping = false

  function switchPause() {
    paused = !paused
    A.try('project.pauseTranslate', paused)
    pause.textContent = paused ? 'Carry on' : 'Pause'
    if (paused) line.textContent = 'Pausing after these paragraphs…'
  }

  async function stop() {
    const sure = await A.confirm(
      'Stop the translation?',
      'The unfinished copy is taken away; the original book stays as it is. Pause keeps it instead. The same AI can go on later with what it has translated.',
      'Stop translating',
    )
    if (!sure || !card.isConnected) return
    stopping = true
    line.textContent = 'Stopping…'
    A.try('project.cancelTranslate')
  }

  const card = h(
    'div.toast.translating',
    { role: 'group', 'aria-label': title, 'data-stays': true },
    icon('loader-circle', 'spin'),
    // Read out at every paragraph, it would never be still.
    h('div.translating-words', h('b', title), h('div', { 'aria-live': 'off' }, line, progress)),
    pause,
    btn('sm', null, 'Stop', stop),
  )
  document.getElementById('toasts')!.append(card)
  const stopHearing = A.on('translate', news => {
    if (!news.of || stopping) return
    const share = percent(news.done, news.of)
    line.textContent = dotted(news.paused && 'Paused', news.note ?? news.title, !news.note && `${share}%`)
    if (news.paused) {
      // It also pauses by itself, for what the person has to see to.
      paused = true
      pause.textContent = 'Carry on'
    }
    setBar(progress, Math.max(BEGUN, share))
  })
  return async () => {
    stopHearing()
    card.remove()
    // The shelf has shown the copy since it was begun.
    await A.refreshRecent()
    if (A.state.route === 'library' && !A.windowsOpen()) A.render()
  }
}

async function translate(pid: string, code: string, language: string) {
  const takeAway = progressCard(`Translating into ${language}`)
  try {
    const copy = await A.call('project.translate', pid, code).finally(takeAway)
    A.toast(`“${copy.data.title}” is ready in ${language}. Check a chapter, then record it.`, 'good', 9000, {
      label: 'Open it',
      run: () => A.go('project', copy.id),
    })
  } catch (error) {
    if (!isCancelled(error)) A.toast(`The translation stopped: ${messageOf(error)}`, 'bad', 12_000)
  }
}

/** A translation goes on while the page is loaded anew, as for another person, and could not be stopped without its card. */
async function showRunning() {
  const isRunning = (jobs: readonly ActivityJob[]) => jobs.find(({ kind }) => kind === 'translate')
  const job = isRunning(await A.call('app.activity').catch(() => []))
  if (!job) return
  const takeAway = progressCard(`Translating “${job.title}”`, job.paused, job.phase || undefined)
  const stopHearing = A.on('activity', jobs => {
    if (isRunning(jobs)) return
    stopHearing()
    takeAway()
  })
}

showRunning()

async function offerSettings() {
  const wanted = await A.confirm(
    'Choose a Text AI first',
    'Translating uses Local AI (free, on this computer) or your own AI key. Set one up in Settings › Text AI.',
    'Open Settings',
  )
  if (wanted) A.go('settings:ai')
}

export async function translateBook(book: Book) {
  if (A.state.activity.some(({ kind }) => kind === 'translate'))
    return A.toast('A translation is already running.', 'bad')
  const [languages, ai] = await Promise.all([A.try('project.languages'), A.try('ai.state')])
  if (!languages || !ai || !showsBook(book.id)) return
  if (!ai.route || ai.route === 'none') return offerSettings()
  const code = await askLanguage(book, languages, ai)
  const language = languages.find(([known]) => known === code)
  if (language) await translate(book.id, language[0], language[1])
}
