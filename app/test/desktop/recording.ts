import type { Cancellable, Emitter, Off } from '../../src/desktop/types.ts'

export interface Call {
  /** Such as 'window.show' or 'app.quit'. */
  what: string
  args: unknown[]
  /** The page, window, view … that was called. */
  on: object
}

/** Notes every call of an object's functions, then makes it. */
export function noted<T extends object>(calls: Call[], name: string, target: T): T {
  for (const [key, { value }] of Object.entries(Object.getOwnPropertyDescriptors(target)))
    if (typeof value === 'function')
      Object.assign(target, {
        [key]: (...args: unknown[]) => {
          calls.push({ what: `${name}.${key}`, args, on: target })
          return value(...args)
        },
      })
  return target
}

type Rest<A extends unknown[]> = A extends [Cancellable, ...infer R] ? R : never

export interface Firing<E extends Record<string, unknown[]>> extends Emitter<E> {
  fire<N extends keyof E>(name: N, ...args: E[N]): void
  /** Raises an event that can be called off, and answers whether a handler did. */
  ask<N extends keyof E>(name: N, ...rest: Rest<E[N]>): boolean
}

/** Handlers run in the order they were installed, also when an earlier one called the event off. */
export function emitter<E extends Record<string, unknown[]>>(): Firing<E> {
  const handlers = new Map<keyof E, ((...args: unknown[]) => void)[]>()
  const of = (name: keyof E) => handlers.get(name) ?? []

  function on<N extends keyof E>(name: N, handler: (...args: E[N]) => void): Off {
    const entry = (...args: unknown[]) => handler(...(args as E[N]))
    handlers.set(name, [...of(name), entry])
    return () =>
      handlers.set(
        name,
        of(name).filter(other => other !== entry),
      )
  }

  const fire = (name: keyof E, ...args: unknown[]) => {
    for (const handler of of(name)) handler(...args)
  }

  return {
    on,
    once(name, handler) {
      const off = on(name, (...args) => {
        off()
        handler(...args)
      })
      return off
    },
    fire,
    ask(name, ...rest) {
      let called = false
      const event: Cancellable = {
        preventDefault: () => {
          called = true
        },
        get defaultPrevented() {
          return called
        },
      }
      fire(name, event, ...rest)
      return called
    },
  }
}

export const nothing = () => {}
