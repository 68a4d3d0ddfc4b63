// The suite's own links (`quillaneforge://open/manga`). Any web page can hold one, so only one thing is ever read
// from it: which workspace to show.

import type { Workspace } from '../../common/records/route.ts'
import { WORKSPACES } from './config.ts'

/** The workspace a link names, '' when it names none, null when it is no link of ours. */
export function target(link: unknown, scheme: string): Workspace | '' | null {
  if (typeof link !== 'string' || link.length > 300 || !URL.canParse(link)) return null
  const url = new URL(link)
  if (url.protocol !== `${scheme.toLowerCase()}:`) return null
  const parts = [url.host, ...url.pathname.split('/')].map(part => part.toLowerCase()).filter(Boolean)
  if (parts[0] === 'open') parts.shift()
  return WORKSPACES.find(ws => ws === parts[0]) ?? ''
}

/** The links of ours among a program's arguments, the first of which is the program itself. */
export function fromArgs(args: readonly unknown[], scheme: string) {
  const start = `${scheme.toLowerCase()}://`
  return args.slice(1).filter((arg): arg is string => typeof arg === 'string' && arg.toLowerCase().startsWith(start))
}
