// An earlier version of the suite kept no list of its downloads. What it left unfinished is told from the files, once.

import { filesFor, visionPart } from '../catalog/catalog.ts'
import type { Store } from '../store/store.ts'
import type { Catalog, Downloadable, FileRecord } from '../types.ts'

interface Trace {
  model: Downloadable
  /** The file that it broke off in. */
  at: string
  /** Paths of its whole files. */
  whole: string[]
  /** Most telling first. */
  signs: number[]
}

const sizeOf = (files: readonly FileRecord[]) => files.reduce((sum, { size }) => sum + size, 0)

/** `isBegun`: a part file of it is here. */
export function unlistedDownloads(catalog: Catalog, store: Store, isBegun: (file: FileRecord) => boolean) {
  const kept = new Set(store.installedPaths(catalog))

  function traceOf(model: Downloadable, [retired, memoryGB]: [boolean, number]): Trace[] {
    const files = filesFor(catalog, model)
    const missing = files.filter(file => !store.isWhole(file))
    const broken = missing.find(isBegun)
    if (!broken) return []
    const whole = files.filter(file => !missing.includes(file))
    const signs = [
      // A model's files come one after another.
      Number(broken === missing[0]),
      // Models share files: what nobody else has a use for tells whose download it was.
      sizeOf(whole.filter(({ path }) => !kept.has(path))),
      Number(store.state.activeText === model.id),
      Number(store.isInstalled(model.id)),
      Number(!retired),
      // Two models of the very same files: the one that needs less runs wherever the other does.
      -memoryGB,
    ]
    return [{ model, at: broken.path, whole: whole.map(({ path }) => path), signs }]
  }

  const traces = catalog.models
    .filter(({ own }) => !own)
    .flatMap(model => {
      const vision = store.isInstalled(model.id) ? visionPart(catalog, model) : null
      const about: [boolean, number] = [model.retired, model.memoryGB]
      return [...traceOf(model, about), ...(vision ? traceOf(vision, about) : [])]
    })
    .sort((a, b) => b.signs.map((sign, n) => sign - a.signs[n]!).find(Boolean) ?? 0)

  const claimed = new Set<string>()
  const found: Downloadable[] = []
  for (const { model, at, whole } of traces) {
    const isOwner = !claimed.has(at) || whole.some(path => !kept.has(path))
    if (!isOwner) continue
    found.push(model)
    for (const path of [at, ...whole]) {
      claimed.add(path)
      kept.add(path)
    }
  }
  return found
}
