import { mkdirSync, readdirSync, renameSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { isNewer } from '../../common/files/form-version.ts'
import { isRecord } from '../../common/values.ts'
import { filesFor, visionFor } from '../catalog/catalog.ts'
import type { Catalog, Downloadable, FileRecord, ModelEntry, ModelKind } from '../types.ts'
import { oneDecimal } from '../units.ts'
import { eraseFile } from './erase-file.ts'
import { available, isInside, MODEL_DIRS, plainFileSize, type Sibling, seenAt, writable } from './models-folder.ts'
import { fileSize, wholeSize } from './split-set.ts'
import { readState, type StoreState, stateFrom, writeState } from './store-state.ts'

/** An older app may be writing a part file that was changed since. */
const SIBLING_PART_MS = 2 * 24 * 60 * 60_000
const NOTE_USED_MS = 60_000

/** A state file that couldn't be read, until what it listed is found again; then it ends in `.broken.json`. */
const UNREAD = /^state-\d+\.unread\.json$/

export interface StoreOptions {
  /** Reads the older app whose models are shared. */
  sibling?: () => Sibling | null
  /** The Mac App Store build: no chosen folder, no own files. */
  storeBuild?: boolean
  now?: () => number
}

type Installable = Pick<Downloadable, 'id' | 'kind' | 'version'>

/** A model's files and its picture reader's: kept as long as the model is installed. */
function keptFiles(catalog: Catalog, model: Pick<ModelEntry, 'components'>) {
  const vision = visionFor(catalog, model)
  return [...filesFor(catalog, model), ...(vision ? [vision] : [])]
}

const names = (dir: string) => {
  try {
    return readdirSync(dir)
  } catch {
    return []
  }
}

/** Which models are installed, where their files are, and what the person chose. */
export class Store {
  readonly home: string
  readonly file: string
  state: StoreState
  sib: Sibling | null = null
  /** Where the person's own files are, by catalog path; set whole by whoever lists them. */
  ownPaths: ReadonlyMap<string, string> = new Map()
  /** Every unfinished download with its files, by model id; the downloader's own table. */
  downloads: ReadonlyMap<string, { files: readonly FileRecord[] }> = new Map()
  readonly findSibling: () => Sibling | null
  private readonly storeBuild: boolean
  private readonly now: () => number
  /** The state file is there and can't be read; it must not be written over. */
  private broken = false
  /** A newer suite has saved the state file, and may know of models that are not read here. */
  private newer = false
  /** Models were forgotten with an unreadable state file and not looked for yet. */
  private forgotten = false

  constructor(home: string, options: StoreOptions = {}) {
    this.home = home
    this.file = join(home, 'state.json')
    this.findSibling = options.sibling ?? (() => null)
    this.storeBuild = options.storeBuild ?? false
    this.now = options.now ?? Date.now
    this.state = this.load()
    this.refreshSibling()
  }

  load() {
    const saved = readState(this.file)
    this.broken = saved === 'broken'
    this.newer = isNewer(saved)
    this.forgotten = this.broken || names(this.home).some(name => UNREAD.test(name))
    this.state = stateFrom(isRecord(saved) ? saved : {}, this.home, this.storeBuild)
    return this.state
  }

  /** A failure is passed over: the state stays in memory and the next save tries again. */
  save() {
    try {
      mkdirSync(this.home, { recursive: true })
      if (this.broken) {
        renameSync(this.file, join(this.home, `state-${this.now()}.unread.json`))
        this.broken = false
      }
      writeState(this.file, this.state)
    } catch {}
  }

  /** After an unreadable state file: lists the models whose files are all here, so that no sweep takes them away. */
  private relist(catalog: Catalog) {
    if (!this.forgotten) return
    this.forgotten = false
    for (const model of catalog.models) {
      const known = model.own || this.isInstalled(model.id) || (this.sib && Object.hasOwn(this.sib.installed, model.id))
      if (!known && this.isComplete(catalog, model)) this.record(model)
    }
    this.save()
    for (const name of names(this.home).filter(name => UNREAD.test(name)))
      try {
        renameSync(join(this.home, name), join(this.home, name.replace('unread', 'broken')))
      } catch {}
  }

  refreshSibling() {
    let found: Sibling | null = null
    try {
      found = this.findSibling()
    } catch {}
    const ours = resolve(this.home)
    const apart = found?.home && found.root && resolve(found.home) !== ours && resolve(found.root) !== ours
    this.sib = apart ? found : null
    return this.sib
  }

  /** The older app's models folder while it is this store's too, else ''. */
  get sharedRoot() {
    const { sib } = this
    return !this.custom && sib && available(sib.root) && writable(sib.root) ? sib.root : ''
  }

  get sharedWith() {
    return this.sharedRoot && this.sib ? this.sib.name : ''
  }

  /** Where new downloads go. */
  get root() {
    return this.state.modelsDir || this.sharedRoot || this.home
  }

  /** The person chose a models folder. */
  get custom() {
    return this.state.modelsDir !== ''
  }

  folderAvailable() {
    return !this.custom || available(this.state.modelsDir)
  }

  private chosen() {
    return this.custom && this.folderAvailable() ? [this.state.modelsDir] : []
  }

  /** The folders that this store writes and cleans. */
  ownDirs() {
    const shared = this.sharedRoot
    return [...new Set([...this.chosen(), ...(shared ? [shared] : []), this.home].map(dir => resolve(dir)))]
  }

  /** Every folder that may hold model files. */
  dirs() {
    const theirs = this.sib ? [this.sib.root, this.sib.home].filter(available) : []
    return [...new Set([...this.ownDirs(), ...theirs.map(dir => resolve(dir))])]
  }

  isOwn(path: string) {
    return this.ownDirs().some(dir => isInside(path, dir))
  }

  /** Catalog paths that unfinished downloads need: no sweep touches them. */
  get busyPaths(): ReadonlySet<string> {
    return new Set([...this.downloads.values()].flatMap(job => job.files.map(file => file.path)))
  }

  /** Catalog paths that the older app's installed models use, read afresh. */
  siblingPaths(catalog: Catalog): ReadonlySet<string> {
    const installed = this.refreshSibling()?.installed ?? {}
    return new Set(
      catalog.models
        .filter(model => Object.hasOwn(installed, model.id))
        .flatMap(model => keptFiles(catalog, model).map(file => file.path)),
    )
  }

  /** Where the file of a catalog path is, or would be. */
  filePath(path: string) {
    if (path.startsWith('own/')) {
      const own = this.ownPaths.get(path)
      return own && fileSize(own) !== null ? own : join(this.home, 'own-missing', path.slice('own/'.length))
    }
    if (!this.folderAvailable()) return join(this.home, path)
    const usual = this.writePath(path)
    if (seenAt(usual)) return usual
    const dir = this.dirs().find(dir => plainFileSize(join(dir, path)) !== null)
    return dir ? join(dir, path) : usual
  }

  /** Where a new download of it is written. */
  writePath(path: string) {
    return join(this.root, path)
  }

  /** Records the person's choice ('' for the default); moves no file. */
  setModelsDir(dir = '') {
    const chosen = dir && resolve(dir)
    this.state.modelsDir = chosen === resolve(this.home) ? '' : chosen
    this.save()
    return this.root
  }

  private installedModels(catalog: Catalog) {
    return catalog.models.filter(model => this.isInstalled(model.id))
  }

  /** Every catalog path that the installed models keep. */
  installedPaths(catalog: Catalog) {
    this.relist(catalog)
    return [
      ...new Set(this.installedModels(catalog).flatMap(model => keptFiles(catalog, model).map(({ path }) => path))),
    ]
  }

  isInstalled(id: string) {
    return Object.hasOwn(this.state.installed, id)
  }

  /** The file is here at its full size, and was not found to be another version. */
  isWhole({ path, size, sha256 }: FileRecord) {
    const checked = this.state.verified[path]
    if (checked && checked !== sha256) return false
    const file = this.filePath(path)
    return (path.startsWith('own/') ? wholeSize(file) : fileSize(file)) === size
  }

  /** Whether the model's files are all whole, installed or not. */
  isComplete(catalog: Catalog, model: Pick<ModelEntry, 'components'>) {
    this.relist(catalog)
    const files = filesFor(catalog, model)
    return files.length > 0 && files.every(file => this.isWhole(file))
  }

  /** Whether the writer's picture reader is here. */
  hasVision(catalog: Catalog, model: Pick<ModelEntry, 'components'>) {
    const vision = visionFor(catalog, model)
    return vision !== null && this.isWhole(vision)
  }

  markVerified(path: string, sha256: string) {
    this.state.verified[path] = sha256
    this.save()
  }

  /** Notes how long a picture took; one slow picture moves the estimate, it doesn't set it. */
  noteSpeed(id: string, seconds: number) {
    if (!(seconds > 0)) return
    const old = this.state.speed[id]?.seconds
    this.state.speed[id] = { seconds: old ? oneDecimal(0.6 * old + 0.4 * seconds) : seconds, at: this.now() }
    this.save()
  }

  noteUsed(id: string) {
    const last = this.state.lastUsed[id]
    this.state.lastUsed[id] = this.now()
    if (last === undefined || this.now() - last > NOTE_USED_MS) this.save()
  }

  private record(model: Installable, from?: { version: number; name: string }) {
    const kind: ModelKind = model.kind === 'text' ? 'text' : 'art'
    this.state.installed[model.id] = {
      version: from?.version ?? model.version,
      at: this.now(),
      kind,
      ...(from ? { from: from.name } : {}),
    }
    const inUse = kind === 'text' ? 'activeText' : 'active'
    if (!this.isInstalled(this.state[inUse])) this.state[inUse] = model.id
  }

  /** A picture reader is part of its writer, and not listed. */
  markInstalled(model: Installable) {
    if (model.kind === 'vision') return
    this.record(model)
    this.save()
  }

  installedOfKind(kind: ModelKind) {
    return Object.entries(this.state.installed).flatMap(([id, model]) => (model.kind === kind ? [id] : []))
  }

  /** Lists what the older app has downloaded whole as installed here; gives the ids taken over. */
  adoptFromSibling(catalog: Catalog | null) {
    const sib = this.refreshSibling()
    if (!catalog) return []
    this.relist(catalog)
    if (!sib) return []
    const taken: string[] = []
    for (const [id, theirs] of Object.entries(sib.installed)) {
      const model = catalog.models.find(model => model.id === id)
      if (!model || this.isInstalled(id) || id.startsWith('own-')) continue
      if (!filesFor(catalog, model).every(({ path, size }) => fileSize(this.filePath(path)) === size)) continue
      for (const { path, sha256 } of keptFiles(catalog, model))
        if (sib.verified[path] === sha256) this.state.verified[path] ??= sha256
      const version = isRecord(theirs) && typeof theirs.version === 'number' ? theirs.version : model.version
      this.record(model, { version: Math.min(version, model.version), name: sib.name })
      taken.push(id)
    }
    if (taken.length) this.save()
    return taken
  }

  /** Deletes a plain file (never a link or a folder); gives its size. */
  private erase(file: string) {
    const size = plainFileSize(file)
    if (size === null) return 0
    try {
      eraseFile(file)
      return size
    } catch {
      return 0
    }
  }

  /** Takes a model off this computer, but for what others need; gives the bytes freed. */
  remove(catalog: Catalog, id: string) {
    this.relist(catalog)
    delete this.state.installed[id]
    delete this.state.speed[id]
    delete this.state.lastUsed[id]
    const model = catalog.models.find(model => model.id === id)
    const keep = new Set([...this.siblingPaths(catalog), ...this.installedPaths(catalog)])
    for (const [other, job] of this.downloads) if (other !== id) for (const file of job.files) keep.add(file.path)
    let freed = 0
    for (const { path } of model ? keptFiles(catalog, model) : []) {
      if (keep.has(path) || path.startsWith('own/')) continue
      delete this.state.verified[path]
      for (const dir of this.ownDirs()) freed += this.erase(join(dir, path)) + this.erase(join(dir, `${path}.part`))
    }
    if (this.state.active === id) {
      this.state.active = this.installedOfKind('art')[0] ?? ''
      if (!this.state.active) this.state.mode = 'cloud'
    }
    if (this.state.activeText === id) {
      this.state.activeText = this.installedOfKind('text')[0] ?? ''
      if (!this.state.activeText) this.state.textMode = 'cloud'
    }
    this.save()
    return freed
  }

  /** Deletes downloaded files that no model uses any more; gives the bytes freed. The caller's next save keeps it. */
  sweep(catalog: Catalog) {
    if (this.newer) return 0
    const keep = new Set([...this.siblingPaths(catalog), ...this.installedPaths(catalog), ...this.busyPaths])
    const shared = this.sharedRoot && resolve(this.sharedRoot)
    let freed = 0
    for (const dir of this.ownDirs().filter(dir => dir !== shared)) {
      for (const folder of MODEL_DIRS) {
        for (const name of names(join(dir, folder))) {
          const path = `${folder}/${basename(name, '.part')}`
          if (keep.has(path) || !Object.hasOwn(catalog.files, path)) continue
          const file = join(dir, folder, name)
          if (this.sib && name.endsWith('.part') && this.age(file) < SIBLING_PART_MS) continue
          const size = this.erase(file)
          if (size) delete this.state.verified[path]
          freed += size
        }
      }
    }
    return freed
  }

  private age(file: string) {
    return this.now() - (seenAt(file)?.mtimeMs ?? 0)
  }

  /** Bytes in the model folders, whatever the files are. */
  usedBytes() {
    const files = this.ownDirs().flatMap(dir =>
      MODEL_DIRS.flatMap(folder => names(join(dir, folder)).map(name => join(dir, folder, name))),
    )
    return files.reduce((sum, file) => sum + (seenAt(file)?.size ?? 0), 0)
  }
}
