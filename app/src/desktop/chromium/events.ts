import type { Cancellable, Emitter } from '../basic-types.ts'

export interface Events<Map extends Record<string, unknown[]>> extends Emitter<Map> {
  emit<Name extends keyof Map>(name: Name, ...args: Map[Name]): void
  has(name: keyof Map): boolean
}

/** Listeners run in the order they were installed; one that fails doesn't keep the others from running. */
export function createEvents<Map extends Record<string, unknown[]>>(onError: (error: unknown) => void): Events<Map> {
  const lists: { [Name in keyof Map]?: ((...args: Map[Name]) => void)[] } = {}
  const on: Events<Map>['on'] = (name, handler) => {
    lists[name] = [...(lists[name] ?? []), handler]
    return () => {
      lists[name] = lists[name]?.filter(known => known !== handler)
    }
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
    emit(name, ...args) {
      for (const handler of lists[name] ?? []) {
        try {
          handler(...args)
        } catch (error) {
          onError(error)
        }
      }
    },
    has: name => Boolean(lists[name]?.length),
  }
}

export function cancellable(): Cancellable {
  let prevented = false
  return {
    preventDefault() {
      prevented = true
    },
    get defaultPrevented() {
      return prevented
    },
  }
}
