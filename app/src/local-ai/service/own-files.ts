// Adding and forgetting the person's own model files. The files themselves are never moved or deleted.

import { statSync } from 'node:fs'
import { basename, isAbsolute, resolve } from 'node:path'
import { clashes, idFor, inspect, real } from '../own-models/own-models.ts'
import { isInside } from '../store/models-folder.ts'
import { unloadWriter } from './choosing.ts'
import type { State } from './service-parts.ts'
import type { OwnAdded } from './types.ts'
import { appModelDirs, rebuild } from './working-catalog.ts'

const MOST = { atOnce: 50, pathChars: 1024, folders: 20, files: 200 }

const NOT_USED = {
  missing: 'Not found.',
  appFolder: 'This is where the app keeps the models it downloads: they are listed already.',
  appFile: 'The app downloaded this one: it is in your list already.',
  noModel: 'Not a model the app can use.',
  reader:
    'A picture reader (mmproj). Add the writer it belongs to: a picture reader in the same folder is used with it.',
  copy: 'The app has downloaded this model already: it is in your list.',
}

type Added = OwnAdded['added'][number]

const isPath = (path: unknown): path is string =>
  typeof path === 'string' && path.length <= MOST.pathChars && isAbsolute(path)

function statusOf(path: string) {
  try {
    return statSync(path)
  } catch {
    return null
  }
}

/** The model in a file, or why it is not used. */
function modelIn(path: string, appDirs: readonly string[]): Added | string {
  if (appDirs.some(dir => isInside(real(path), real(dir)))) return NOT_USED.appFile
  const info = inspect(path)
  if (info.kind === undefined) return info.reason || NOT_USED.noModel
  return info.kind === 'vision' ? NOT_USED.reader : { path, id: idFor(path), name: info.name, kind: info.kind }
}

export function addOwn(ai: State, paths: readonly unknown[], extraDirs: readonly string[] = []): OwnAdded {
  const { store } = ai
  const { own } = store.state
  const appDirs = appModelDirs(ai, extraDirs)
  const files: Added[] = []
  const folders: string[] = []
  const notUsed: OwnAdded['notUsed'] = []
  const leaveOut = (path: string, reason: string) => notUsed.push({ name: basename(path), reason })
  const asked = ai.storeBuild ? [] : paths.slice(0, MOST.atOnce).filter(isPath)

  for (const path of new Set(asked.map(path => resolve(path)))) {
    const status = statusOf(path)
    if (!status) {
      leaveOut(path, NOT_USED.missing)
      continue
    }
    own.hidden = own.hidden.filter(hidden => !isInside(hidden, path))
    if (status.isDirectory()) {
      if (clashes(path, appDirs)) leaveOut(path, NOT_USED.appFolder)
      else folders.push(path)
      continue
    }
    const model = modelIn(path, appDirs)
    if (typeof model === 'string') leaveOut(path, model)
    else files.push(model)
  }
  own.dirs = [...new Set([...own.dirs, ...folders])].slice(0, MOST.folders)
  own.files = [...new Set([...own.files, ...files.map(({ path }) => path)])].slice(-MOST.files)
  store.save()
  rebuild(ai)

  const isListed = ({ id }: Added) => ai.catalog.models.some(model => model.id === id)
  for (const { path } of files.filter(file => !isListed(file))) {
    own.files = own.files.filter(file => file !== path)
    leaveOut(path, NOT_USED.copy)
  }
  store.save()
  const foundIn = (path: string) => ai.ownView.folders.find(({ dir }) => dir === path)?.found ?? 0
  return {
    ok: true,
    added: files.filter(isListed),
    folders: folders.map(path => ({ folder: true, path, found: foundIn(path) })),
    notUsed,
  }
}

export async function forgetOwnFolder(ai: State, folder: string) {
  const dir = resolve(folder)
  const models = ai.catalog.models.filter(model => model.own && model.ownDir === dir)
  for (const { id } of models) await unloadWriter(ai, id)
  const { own } = ai.store.state
  own.dirs = own.dirs.filter(other => other !== dir)
  own.hidden = own.hidden.filter(hidden => !isInside(hidden, dir))
  ai.store.save()
  rebuild(ai)
  return { ok: true as const, removed: models.length }
}

export function forgetOwnFile(ai: State, file: string) {
  const { own } = ai.store.state
  own.files = own.files.filter(other => other !== resolve(file))
  ai.store.save()
  rebuild(ai)
  return { ok: true as const }
}

export function ownAllowed({ store }: State, path: string) {
  const { files, dirs } = store.state.own
  return isPath(path) && (files.includes(resolve(path)) || dirs.some(dir => isInside(path, dir)))
}
