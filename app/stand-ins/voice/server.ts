// Stands in for the voice server: its command line and its lines of JSON, with espeak-ng (or tones) behind them.
//   interpreter -u server.py --models <folder>
import { createInterface } from 'node:readline'
import { messageOf } from '../../src/common/errors.ts'
import { type Order, type Report, VoiceFailure, voices } from './commands.ts'

const models = process.argv[process.argv.indexOf('--models') + 1]
const say = (message: Report) => process.stdout.write(`${JSON.stringify(message)}\n`)
const desk = voices(models, {
  die(says) {
    process.stderr.write(says, () => process.exit(3))
    return new Promise(() => {})
  },
  rubbish: text => process.stdout.write(text),
})

/** One command at a time, in the order they came. */
let turn = Promise.resolve()
const waiting = new Map<unknown, { asked: boolean }>()

async function work(order: Order) {
  const { id } = order
  const stop = waiting.get(id)!
  try {
    say({ id, ok: true, ...(await desk(order, event => say({ id, ...event }), stop)) })
  } catch (error) {
    const { memory, cancelled, code } = error instanceof VoiceFailure ? error : {}
    const trace = error instanceof Error ? error.stack : ''
    say({ id, ok: false, error: messageOf(error), memory, cancelled, code, trace })
  }
  waiting.delete(id)
}

createInterface({ input: process.stdin })
  .on('line', line => {
    const order = JSON.parse(line) as Order
    if (order.cmd === 'quit') process.exit()
    if (order.cmd === 'cancel') {
      const stop = waiting.get(order.of ?? [...waiting.keys()][0])
      if (stop) stop.asked = true
      return
    }
    waiting.set(order.id, { asked: false })
    turn = turn.then(() => work(order))
  })
  // The suite is gone, however it ended.
  .on('close', () => process.exit())

say({ event: 'ready' })
