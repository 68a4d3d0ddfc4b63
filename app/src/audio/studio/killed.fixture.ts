// One run of the studio that is killed on the spot at the nth piece of news of a kind:
//   tsx killed.fixture.ts <home> <book id> <task> [<line | checking | done | translate | export> <n>]
// The task is one of record, resume, translate and export.
// It prints how many sentences it has spoken, after each.

import { writeSync } from 'node:fs'
import { answerTo } from '../../../stand-ins/engines/answers/index.ts'
import { makeStudio } from './studio.fixture.ts'

const [home, pid, task, last, times] = process.argv.slice(2)
const { studio, idle, answerWith } = makeStudio({ home })
let left = Number(times)
let spoken = 0

function hear(kind: string | undefined) {
  if (kind === last && --left === 0) process.kill(process.pid, 'SIGKILL')
}

studio.on('line', () => {
  writeSync(1, `${++spoken}\n`)
  hear('line')
})
studio.on('translate', () => hear('translate'))
studio.on('export', ({ fraction }) => fraction && hear('export'))
studio.on('record', news =>
  hear(news.type === 'job' ? news.state : news.type === 'progress' && news.phase === 'checking' ? news.phase : '-'),
)

answerWith(content => answerTo({ messages: [{ role: 'user', content }] }))
if (task === 'translate') await studio.translate(pid, 'fr')
if (task === 'export') await studio.exportBook(pid)
if (task === 'record') {
  // The voice in this process is quicker than the queueing.
  studio.recorder.pause()
  await studio.record({ pid })
  studio.recorder.resume()
}
await idle()
