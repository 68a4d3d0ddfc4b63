// Plain data with byte arrays as one JSON text and the bytes beside it, the same on both sides of the pipe.

const MARK = '\u0000'
const DEPTH = 500

/** Longer text crosses faster as bytes. */
const LONG_TEXT = 1024 * 1024

export interface Packed {
  /** '' when the text is the first of the byte arrays. */
  json: string
  bytes: Uint8Array[]
}

/** Whether JSON carries it as it is. Most messages are so, and looking costs far less than copying. */
function isPlain(item: unknown, depth: number): boolean {
  if (depth > DEPTH) return false
  if (item === null || typeof item === 'string' || typeof item === 'boolean') return true
  if (typeof item !== 'object') return Number.isFinite(item)
  if (Array.isArray(item)) return item.every(entry => isPlain(entry, depth + 1))
  if (Object.getPrototypeOf(item) !== Object.prototype) return false
  for (const key in item) {
    const entry = (item as Record<string, unknown>)[key]
    if (key === MARK || key === '__proto__') return false
    if (entry !== undefined && !isPlain(entry, depth + 1)) return false
  }
  return true
}

/** The text however long it is. Throws on what can't cross: functions, symbols, and data that holds itself. */
export function spellOut(value: unknown): Packed {
  const bytes: Uint8Array[] = []
  const mark = (kind: string, content?: unknown) => ({ [MARK]: kind, v: content })

  function copy(item: unknown, depth: number): unknown {
    if (depth > DEPTH) throw new Error('The data is nested too deeply to be sent.')
    switch (typeof item) {
      case 'string':
      case 'boolean':
        return item
      case 'number':
        return Number.isFinite(item) ? item : mark('number', String(item))
      case 'undefined':
        return mark('undefined')
      case 'bigint':
        return mark('bigint', String(item))
      case 'object':
        break
      default:
        throw new Error(`A ${typeof item} can't be sent.`)
    }
    if (item === null) return null
    if (Array.isArray(item)) return item.map(entry => copy(entry, depth + 1))
    if (ArrayBuffer.isView(item))
      return mark('bytes', bytes.push(new Uint8Array(item.buffer, item.byteOffset, item.byteLength)) - 1)
    if (Object.prototype.toString.call(item) === '[object ArrayBuffer]')
      return mark('bytes', bytes.push(new Uint8Array(item as ArrayBuffer)) - 1)
    if (item instanceof Date) return mark('date', item.getTime())
    if (item instanceof Map) return mark('map', copy([...item], depth + 1))
    if (item instanceof Set) return mark('set', copy([...item], depth + 1))
    if (item instanceof Error) return { name: item.name, message: item.message }
    const out: Record<string, unknown> = {}
    for (const key of Object.keys(item)) {
      const entry: unknown = Reflect.get(item, key)
      if (key === MARK) throw new Error('The data has a key that can not be sent.')
      if (entry !== undefined) out[key] = copy(entry, depth + 1)
    }
    return out
  }

  return { json: JSON.stringify(isPlain(value, 0) ? value : copy(value, 0)), bytes }
}

export function pack(value: unknown): Packed {
  const { json, bytes } = spellOut(value)
  return json.length > LONG_TEXT ? { json: '', bytes: [new TextEncoder().encode(json), ...bytes] } : { json, bytes }
}

export function unpack({ json, bytes }: Packed): unknown {
  if (json === '') return unpack({ json: new TextDecoder().decode(bytes[0]), bytes: bytes.slice(1) })
  // A reviver makes parsing many times slower, and most messages have nothing to revive.
  if (!json.includes(JSON.stringify(MARK))) return JSON.parse(json)
  return JSON.parse(json, (_key, item) => {
    if (item === null || typeof item !== 'object' || !(MARK in item)) return item
    switch (item[MARK]) {
      case 'bytes':
        return bytes[item.v]
      case 'date':
        return new Date(item.v)
      case 'map':
        return new Map(item.v)
      case 'set':
        return new Set(item.v)
      case 'bigint':
        return BigInt(item.v)
      case 'number':
        return Number(item.v)
      default:
        // A reviver that answers undefined would drop an array's entry or a key: both mean the same here.
        return undefined
    }
  })
}
