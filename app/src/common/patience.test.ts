import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PersonError } from './errors.ts'
import { faultIn, patiently, unreachable } from './patience.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const busy = (againMs?: number) => new PersonError('Too many questions.', { retry: true, againMs })

/** What came of it, after how many seconds, and what was told meanwhile. */
async function wait(failures: unknown[], signal?: AbortSignal) {
  const began = Date.now()
  const told: (string | undefined)[] = []
  const work = async () => {
    const failure = failures.shift()
    if (failure) throw failure
    return 'answered'
  }
  const ended = patiently(work, { signal, onWait: why => told.push(why) }).catch(error => error.message)
  await vi.runAllTimersAsync()
  return [await ended, (Date.now() - began) / 1000, told.join()]
}

test('a busy service is asked again when it says, or a little later each time', async () => {
  expect(await wait([busy(7_000), busy(60_000)])).toEqual(['answered', 67, 'busy,,busy,'])
  expect(await wait([busy(), busy()])).toEqual(['answered', 20, 'busy,,busy,'])
  expect(await wait([new PersonError('No line.', { code: 'offline' })])).toEqual(['answered', 5, 'offline,'])
})

test('what does not pass by itself is told at once, and so is a wait that would last too long', async () => {
  expect(await wait([new PersonError('The key was refused.', { code: 'key' })])).toEqual([
    'The key was refused.',
    0,
    '',
  ])
  expect(await wait([busy(24 * 3_600_000)])).toEqual(['Too many questions.', 0, ''])
  const [ending, seconds] = await wait(Array(100).fill(busy()))
  expect(ending).toBe('Too many questions.')
  expect(seconds).toBeGreaterThan(3_000)
})

test('what a company fails at by itself, or answers too late, soon lets the next question have its turn', async () => {
  const fault = () => new PersonError('Error 500.', { retry: true, ...faultIn(500) })
  expect(await wait(Array(100).fill(fault()))).toEqual(['Error 500.', 120, Array(4).fill('fault,').join()])
  expect(await wait([busy(3_000_000), fault()])).toEqual(['answered', 3_015, 'busy,,fault,'])
  const lost = (code: string) => unreachable('Acme', new TypeError('fetch failed', { cause: { code } }))
  expect(await wait(Array(9).fill(lost('UND_ERR_HEADERS_TIMEOUT')))).toEqual([
    'Acme took too long to answer.',
    120,
    'fault,',
  ])
  expect((await wait([lost('ECONNREFUSED')]))[2]).toBe('offline,')
})

test('a company that fails at another question as well is waited for, and one that answers it is not', async () => {
  const began = Date.now()
  const minutes = () => (Date.now() - began) / 60_000
  async function ask(lasts: number, isDown: boolean, againMs?: number) {
    const from = minutes()
    const fails = async () => {
      if (minutes() - from < lasts) throw new PersonError('Error 500.', { retry: true, againMs, ...faultIn(500) })
      return 'answered'
    }
    const other = isDown ? fails : async () => 'yes'
    const ended = patiently(fails, { other }).catch(({ message, code }) => [message, code])
    await vi.runAllTimersAsync()
    return [await ended, Math.round(minutes() - from)]
  }
  expect(await ask(5, true)).toEqual(['answered', 5])
  expect(await ask(20, true)).toEqual(['answered', 20])
  expect(await ask(99, false)).toEqual([['Error 500.', 'fault'], 2])
  // It may say when to come back, of all questions or of this one.
  expect(await ask(20, true, 300_000)).toEqual(['answered', 20])
  expect(await ask(99, false, 30_000)).toEqual([['Error 500.', 'fault'], 2])
  // By then it is no matter of the question.
  expect(await ask(99, true)).toEqual([['Error 500.', undefined], 62])
})

test('an answer that broke off is asked for twice more, and a line cut before the question is waited for', async () => {
  const cut = (code: string, syscall?: string) =>
    unreachable('Acme', new TypeError('fetch failed', { cause: { code, syscall } }))
  for (const lost of [cut('UND_ERR_SOCKET'), cut('ECONNRESET', 'read')])
    expect(await wait(Array(9).fill(lost))).toEqual(['The answer from Acme broke off.', 120, 'fault,,fault,'])
  // The second is a line cut before it was secure.
  for (const lost of [cut('ECONNRESET', 'write'), cut('ECONNRESET'), cut('EPIPE', 'write'), cut('ETIMEDOUT', 'read')])
    expect(await wait([lost])).toEqual(['answered', 5, 'offline,'])
})

test('a work waits for a company that stays busy once, until it answers, and for a lost line each time', async () => {
  const run = {}
  async function ask(...failures: unknown[]) {
    const began = Date.now()
    const work = async () => {
      if (failures.length) throw failures.length > 1 ? failures.shift() : failures[0]
    }
    const ended = patiently(work, { run }).then(
      () => true,
      () => false,
    )
    await vi.runAllTimersAsync()
    return [await ended, Math.round((Date.now() - began) / 60_000)]
  }
  const offline = new PersonError('No line.', { code: 'offline' })
  expect([await ask(busy()), await ask(busy()), await ask(...Array(5).fill(offline), busy()), await ask()]).toEqual([
    [false, 60],
    [false, 0],
    [false, 3],
    [true, 0],
  ])
  // The question was to blame, then: the next ones are waited for as long as ever.
  expect(await ask(busy())).toEqual([false, 60])
  await ask()
  expect([await ask(offline), await ask(offline)]).toEqual(Array(2).fill([false, 360]))
})

test('a company that allows two questions a minute is asked no hour long whether it answers', async () => {
  const began = Date.now()
  const asked: number[] = []
  async function other() {
    if (asked.filter(at => Date.now() - at < 60_000).length > 1) throw busy()
    asked.push(Date.now())
  }
  const fails = async () => {
    throw new PersonError('Error 500.', { retry: true, ...faultIn(500) })
  }
  const ended = patiently(fails, { other }).catch(({ code }) => code)
  await vi.runAllTimersAsync()
  expect([await ended, asked.length, (Date.now() - began) / 60_000 < 6]).toEqual(['fault', 3, true])
})

test('a Stop ends the wait', async () => {
  const stop = new AbortController()
  setTimeout(() => stop.abort(), 2_000)
  expect(await wait([busy(60_000)], stop.signal)).toEqual(['Stopped.', 2, 'busy'])

  const late = new AbortController()
  const fails = async () => {
    throw new PersonError('Error 500.', { retry: true, ...faultIn(500) })
  }
  const other = async () => {
    late.abort()
    throw new DOMException('Aborted', 'AbortError')
  }
  const ended = patiently(fails, { other, signal: late.signal }).catch(({ message }) => message)
  await vi.runAllTimersAsync()
  expect(await ended).toBe('Stopped.')
})
