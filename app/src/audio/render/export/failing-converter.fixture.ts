import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Makes a resources folder whose converter fails, half way through its file, when it is given these arguments. */
export function failingConverter(resources: string, args: string, says: string) {
  const script = `#!/bin/sh
case "$*" in *"${args}"*)
  for file; do :; done
  echo half > "$file"
  echo "${says}" >&2
  exit 1
esac
exec ffmpeg "$@"
`
  mkdirSync(join(resources, 'ffmpeg'), { recursive: true })
  writeFileSync(join(resources, 'ffmpeg/ffmpeg'), script, { mode: 0o755 })
}
