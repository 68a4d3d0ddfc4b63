export interface BuildOptions {
  /** `app/out` when left out. */
  out?: string
  /** What an earlier build left stays: a running copy may still load it. */
  keepOlder?: boolean
  /** Told of a page, bridge or worker that can't be built, and the rest is built all the same. Left out, the build fails. */
  onPartFailure?: (part: string, error: unknown) => void
}

export function buildSuite(options?: BuildOptions): Promise<void>

/** One page with its bridge, named by its folder under `app/src`, into the same folder under `out`. */
export function buildPage(page: string, out: string): Promise<void>
