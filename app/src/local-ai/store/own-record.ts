import { isRecord } from '../../common/values.ts'
import { plainRecord, type UnknownRecord } from '../records.ts'
import { savedPath } from './models-folder.ts'

/** What a scan learned of one of the person's files, so that it isn't read again while it stays as it is. */
export interface CachedInfo {
  v: number
  size: number
  mtimeMs: number
  info: UnknownRecord
}

/** The person's own model files, as the state file keeps them. All paths are absolute. */
export interface OwnRecord {
  files: string[]
  dirs: string[]
  /** Files in `dirs` that the person took off the list. */
  hidden: string[]
  cache: Record<string, CachedInfo>
}

const LIMITS = { files: 200, dirs: 20, hidden: 500, cache: 2000 }

const paths = (value: unknown, limit: number) =>
  [...new Set((Array.isArray(value) ? value : []).map(savedPath).filter(Boolean))].slice(0, limit)

function cachedInfo(value: unknown): CachedInfo | undefined {
  if (!isRecord(value) || !isRecord(value.info)) return undefined
  const number = (n: unknown) => (Number.isFinite(n) ? Number(n) : 0)
  return { v: number(value.v), size: number(value.size), mtimeMs: number(value.mtimeMs), info: value.info }
}

/** A stored record as far as it can be used. */
export function clean(value: unknown): OwnRecord {
  const own = isRecord(value) ? value : {}
  const cache = Object.entries(isRecord(own.cache) ? own.cache : {}).slice(0, LIMITS.cache)
  return {
    files: paths(own.files, LIMITS.files),
    dirs: paths(own.dirs, LIMITS.dirs),
    hidden: paths(own.hidden, LIMITS.hidden),
    cache: plainRecord(Object.fromEntries(cache.filter(([file]) => savedPath(file))), cachedInfo),
  }
}
