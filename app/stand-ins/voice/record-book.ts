// Records an audiobook as the suite does, in a process that may be killed:
//   tsx record-book.ts <project folder> <folder with models, voices and the queue> <the voices' interpreter> [<event> <n>]
// It goes on with the queue it finds, else queues the first chapter, and tells each event on a line of its own. It is
// killed the moment it tells such an event for the nth time.
import { join } from 'node:path'
import { Project } from '../../src/audio/book/project/project.ts'
import { Recorder } from '../../src/audio/render/record/recorder.ts'
import { VoiceEngine } from '../../src/audio/voice/engine.ts'
import { VoiceLibrary } from '../../src/audio/voice/library.ts'

const [book, home, python, last, times] = process.argv.slice(2)
const project = Project.open(book)
let left = Number(times)
function say(...words: unknown[]) {
  const text = words.join(' ')
  process.stdout.write(`${text}\n`)
  if (last && text.startsWith(last) && --left === 0) process.kill(process.pid, 'SIGKILL')
}
const engine = new VoiceEngine({ python, models: join(home, 'models') })
const recorder = new Recorder({
  engine,
  voices: new VoiceLibrary({ starterDir: join(home, 'starter'), myDir: join(home, 'my') }),
  openProject: () => project,
  stateFile: join(home, 'queue.json'),
})
recorder.on('line', ({ lineId }) => say('line', lineId))
recorder.on('progress', ({ phase, done, of }) => say(phase, `${done}/${of}`))
recorder.on('error', ({ error }) => say('failed', error))
recorder.on('idle', () => {
  say('idle')
  engine.stop()
})
if (recorder.jobs.length) recorder.kick()
else recorder.add({ pid: project.data.id, cid: project.data.chapters[0].id })
