// Calls between a page's scripts and its bridge. The two worlds share nothing but the document, so they talk by events
// on a node that hangs nowhere: the engine copies what an event carries, and an event is handled before `dispatch`
// returns, which lets a function answer at once. Everything used here is taken before the page's scripts run, so that
// nothing they replace later matters.

import { messageOf } from '../../../common/errors.ts'

const FUNCTION = '\u0000function'
const PROMISE = '\u0000promise'

type AnyFunction = (...args: unknown[]) => unknown

type Call =
  | { kind: 'call'; id: number; args: unknown[] }
  | { kind: 'back'; value: unknown }
  | { kind: 'failed'; message: string }
  | { kind: 'settled'; id: number; value: unknown }
  | { kind: 'rejected'; id: number; message: string }
  | { kind: 'dropped'; id: number }
  | { kind: 'expose'; name: string; members: unknown }

export interface Membrane {
  expose(name: string, members: unknown): void
}

/**
 * @param side the two ends must differ
 * @param onExpose gets what the other side exposed
 * @param guard what becomes of an error that one of this side's functions throws; left out, it goes to the caller
 */
export function createMembrane(
  node: EventTarget,
  side: 'page' | 'bridge',
  onExpose: (name: string, members: unknown) => void,
  guard?: (error: unknown) => void,
): Membrane {
  const { apply } = Reflect
  const Custom = CustomEvent
  const Later = Promise
  const detail = Object.getOwnPropertyDescriptor(CustomEvent.prototype, 'detail')!.get!
  const dispatch = node.dispatchEvent.bind(node)
  const other = side === 'page' ? 'bridge' : 'page'

  let last = 0
  let reply: Call | null = null
  const own = new Map<number, AnyFunction>()
  const numbers = new WeakMap<AnyFunction, number>()
  const stubs = new Map<number, WeakRef<AnyFunction>>()
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const tell = (call: Call) => void dispatch(new Custom(other, { detail: call }))
  const forgotten = new FinalizationRegistry<number>(id => {
    if (stubs.get(id)?.deref()) return
    stubs.delete(id)
    tell({ kind: 'dropped', id })
  })

  function number(fn: AnyFunction) {
    const id = numbers.get(fn) ?? ++last
    numbers.set(fn, id)
    own.set(id, fn)
    return id
  }

  function out(value: unknown): unknown {
    if (typeof value === 'function') return { [FUNCTION]: number(value as AnyFunction) }
    if (value === null || typeof value !== 'object') return value
    if (typeof (value as PromiseLike<unknown>).then === 'function') {
      const id = ++last
      Later.resolve(value).then(
        result => tell({ kind: 'settled', id, value: out(result) }),
        error => tell({ kind: 'rejected', id, message: messageOf(error) }),
      )
      return { [PROMISE]: id }
    }
    if (Array.isArray(value)) return value.map(out)
    if (Object.prototype.toString.call(value) !== '[object Object]') return value
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, out(entry)]))
  }

  function stub(id: number) {
    const known = stubs.get(id)?.deref()
    if (known) return known
    const made: AnyFunction = (...args) => {
      const outer = reply
      reply = null
      tell({ kind: 'call', id, args: args.map(out) })
      const got = reply as Call | null
      reply = outer
      if (got?.kind === 'back') return into(got.value)
      throw new Error(got?.kind === 'failed' ? got.message : 'This can’t be handed over: it is no plain data.')
    }
    stubs.set(id, new WeakRef(made))
    forgotten.register(made, id)
    return made
  }

  function into(value: unknown): unknown {
    if (value === null || typeof value !== 'object') return value
    if (Array.isArray(value)) return value.map(into)
    if (Object.prototype.toString.call(value) !== '[object Object]') return value
    const marked = value as Record<string, number>
    if (FUNCTION in marked) return stub(marked[FUNCTION])
    if (PROMISE in marked) return new Later((resolve, reject) => waiting.set(marked[PROMISE], { resolve, reject }))
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, into(entry)]))
  }

  function run(id: number, args: unknown[]) {
    try {
      reply = null
      const value = out(own.get(id)?.(...args.map(into)))
      tell({ kind: 'back', value })
    } catch (error) {
      if (!guard) return tell({ kind: 'failed', message: messageOf(error) })
      guard(error)
      tell({ kind: 'back', value: undefined })
    }
  }

  node.addEventListener(side, event => {
    // The engine leaves out what it can't copy.
    const call = apply(detail, event, []) as Call | null
    if (!call) return
    switch (call.kind) {
      case 'call':
        return run(call.id, call.args)
      case 'back':
      case 'failed':
        reply = call
        return
      case 'settled':
        waiting.get(call.id)?.resolve(into(call.value))
        waiting.delete(call.id)
        return
      case 'rejected':
        waiting.get(call.id)?.reject(new Error(call.message))
        waiting.delete(call.id)
        return
      case 'dropped':
        own.delete(call.id)
        return
      case 'expose':
        onExpose(call.name, into(call.members))
    }
  })

  return { expose: (name, members) => tell({ kind: 'expose', name, members: out(members) }) }
}

const HELLO = 'desktop-hello'

/** The bridge's side: gives the page's side the node they share. */
export function sayHello(node: EventTarget) {
  document.dispatchEvent(new MouseEvent(HELLO, { relatedTarget: node }))
}

export function awaitHello(onNode: (node: EventTarget) => void) {
  document.addEventListener(HELLO, event => onNode((event as MouseEvent).relatedTarget!), { once: true })
}
