/** What a map holds under a key, made on first use. */
export function kept<Key, Value>(
  map: { get(key: Key): Value | undefined; set(key: Key, value: Value): unknown },
  key: Key,
  make: (key: Key) => Value,
) {
  let value = map.get(key)
  if (value === undefined) {
    value = make(key)
    map.set(key, value)
  }
  return value
}

/** The function, asked only once for each key. */
export function remembering<Key, Value>(make: (key: Key) => Value) {
  const known = new Map<Key, Value>()
  return (key: Key) => kept(known, key, make)
}
