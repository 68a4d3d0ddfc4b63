import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Debian ships the checker as a bare archive that only runs by itself where the system knows such files. */
const CHECKER =
  'file=$(readlink -f "$(command -v epubcheck)"); case $file in *.jar) exec java -jar "$file" "$@";; *) exec "$file" "$@";; esac'

/** For a short run: otherwise Java spends most of it on making its own code faster. */
const JAVA_TOOL_OPTIONS = '-XX:TieredStopAtLevel=1 -XX:+UseSerialGC'

/** What the official checker says of an e-book; nothing when it is content. */
export async function epubMessages(file: string) {
  const args = ['-c', CHECKER, 'epubcheck', file, '-q', '--json', '-']
  const env = { ...process.env, JAVA_TOOL_OPTIONS }
  const { stdout } = await promisify(execFile)('sh', args, { env, maxBuffer: 1e8 }).catch(failed => failed)
  const { messages } = JSON.parse(stdout) as { messages: { ID: string; message: string }[] }
  return messages.map(one => `${one.ID} ${one.message}`)
}
