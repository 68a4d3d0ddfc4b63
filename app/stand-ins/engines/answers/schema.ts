// The real engine holds its writer to a JSON schema by a grammar. Here the plainest value that fits is made up.

import { clamp, isRecord, listOf, recordOf, stringOf } from '../../../src/common/values.ts'

type Schema = Record<string, unknown>

/** Past this depth only what is required is made, so that a schema that names itself comes to an end. */
const DEPTH = 6

const numberOf = (value: unknown, otherwise: number) => (typeof value === 'number' ? value : otherwise)

function numberFor(schema: Schema) {
  const low = numberOf(schema.minimum, numberOf(schema.exclusiveMinimum, Number.NEGATIVE_INFINITY) + 1)
  const high = numberOf(schema.maximum, numberOf(schema.exclusiveMaximum, Number.POSITIVE_INFINITY) - 1)
  if (schema.type === 'integer') return clamp(1, Math.ceil(low), Math.floor(high))
  // Open bounds that lie close together have crossed by now, and the middle is still between them.
  return low > high ? (low + high) / 2 : clamp(1, low, high)
}

const textFor = (schema: Schema, name: string) =>
  `Stand-in ${name}`.padEnd(numberOf(schema.minLength, 0), '.').slice(0, numberOf(schema.maxLength, 10_000))

/** A value that is valid for the schema. Patterns and formats of texts are not followed. */
export function fitting(whole: unknown): unknown {
  const referred = (path: string) =>
    path
      .split('/')
      .slice(1)
      .reduce((part, name) => recordOf(part)[name], whole)

  function objectFor(schema: Schema, depth: number) {
    const members = recordOf(schema.properties)
    const names = new Set([...(depth < DEPTH ? Object.keys(members) : []), ...listOf(schema.required).map(stringOf)])
    return Object.fromEntries([...names].map(name => [name, valueFor(members[name], name, depth + 1)]))
  }

  function listFor(schema: Schema, name: string, depth: number) {
    const first = listOf(schema.prefixItems ?? schema.items)
    const usual = first.length || (depth < DEPTH ? 1 : 0)
    const length = clamp(usual, numberOf(schema.minItems, 0), numberOf(schema.maxItems, Number.POSITIVE_INFINITY))
    return Array.from({ length }, (_, n) => valueFor(first[n] ?? schema.items, `${name} ${n + 1}`, depth + 1))
  }

  function valueFor(given: unknown, name: string, depth: number): unknown {
    const schema = recordOf(given)
    if (typeof schema.$ref === 'string') return valueFor(referred(schema.$ref), name, depth)
    if ('const' in schema) return schema.const
    if (Array.isArray(schema.enum)) return schema.enum[0]
    const [choice] = listOf(schema.anyOf ?? schema.oneOf)
    if (choice) return valueFor(choice, name, depth)
    const [type] = [schema.type].flat()
    if (type === 'object' || isRecord(schema.properties)) return objectFor(schema, depth)
    if (type === 'array') return listFor(schema, name, depth)
    if (type === 'integer' || type === 'number') return numberFor({ ...schema, type })
    if (type === 'boolean') return false
    return type === 'null' ? null : textFor(schema, name)
  }

  return valueFor(whole, 'answer', 0)
}
