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
let stop = { asked: false }

async function work(order: Order) {
  const { id } = order
  stop = { asked: false }
  try {
    say({ id, ok: true, ...(await desk(order, event => say({ id, ...event }), stop)) })
  } catch (error) {
    const { memory, cancelled } = error instanceof VoiceFailure ? error : {}
    say({ id, ok: false, error: messageOf(error), memory, cancelled, trace: error instanceof Error ? error.stack : '' })
  }
}

createInterface({ input: process.stdin })
  .on('line', line => {
    const order = JSON.parse(line) as Order
    if (order.cmd === 'cancel') stop.asked = true
    else if (order.cmd === 'quit') process.exit()
    else turn = turn.then(() => work(order))
  })
  // The suite is gone, however it ended.
  .on('close', () => process.exit())

say({ event: 'ready' })
