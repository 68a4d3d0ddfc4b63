import { type ChildProcess, spawn } from 'node:child_process'
import type { Power } from '../../types.ts'

/** systemd's inhibitor holds as long as the program it started; that one ends with this suite, however it ends. */
export function createPower(name: () => string): Power {
  const held = new Map<number, ChildProcess>()
  let last = 0
  return {
    start(reason) {
      const id = ++last
      const child = spawn(
        'systemd-inhibit',
        ['--what=sleep:idle', '--mode=block', `--who=${name()}`, `--why=${reason}`, 'cat'],
        { stdio: ['pipe', 'ignore', 'ignore'] },
      )
      held.set(id, child)
      const gone = () => held.delete(id)
      child.once('error', gone)
      child.once('exit', gone)
      child.stdin.on('error', () => {})
      child.unref()
      return id
    },
    isStarted: id => held.has(id),
    stop(id) {
      held.get(id)?.stdin?.end()
      held.delete(id)
    },
  }
}
