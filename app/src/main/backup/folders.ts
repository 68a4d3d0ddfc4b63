// The folders that are backed up, and whether a folder is fit to hold their copy.

import { access, constants, realpath, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import { isInside } from '../../local-ai/store/models-folder.ts'
import type { Context } from '../context.ts'
import { COPY } from './names.ts'
import type { Source } from './types.ts'

function audioSources(ctx: Context): Source[] {
  try {
    const { projects, voices, unfinished, isAway } = ctx.audio.folders()
    return [
      { kind: 'audiobooks', folder: projects, making: unfinished, isAway },
      { kind: 'voices', folder: voices },
    ]
  } catch {
    return []
  }
}

/** In the order in which they are copied. */
export const sourcesOf = (ctx: Context): Source[] => [
  { kind: 'covers', folder: join(ctx.USER_DATA, 'covers') },
  { kind: 'titles', folder: ctx.records.ROOT },
  { kind: 'sales', folder: join(ctx.USER_DATA, 'sales') },
  ...audioSources(ctx),
]

export const isSound = ({ kind }: Source) => kind === 'audiobooks' || kind === 'voices'

/** As on a drive that isn't connected. */
export const isAudioAway = (ctx: Context) => sourcesOf(ctx).some(({ isAway }) => isAway)

/** With every link followed, as far as the path exists. */
async function realPlace(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch {
    return dirname(path) === path ? path : join(await realPlace(dirname(path)), basename(path))
  }
}

/** A copy inside what it copies would also grow with every run, and one that holds a source would be that source. */
async function liesWithOriginals(ctx: Context, folder: string) {
  const own = [ctx.USER_DATA, ...sourcesOf(ctx).map(source => source.folder)]
  const [chosen, ...originals] = await Promise.all([folder, ...own].map(path => realPlace(resolve(path))))
  return originals.some(original => isInside(chosen, original) || isInside(original, join(chosen, COPY)))
}

/** Why the copy can't be kept in this folder; '' when it can. */
export async function folderProblem(ctx: Context, folder: string) {
  if (!isAbsolute(folder)) return 'Choose a folder first.'
  if (await liesWithOriginals(ctx, folder))
    return 'Choose a folder outside the app’s own: a backup beside the thing it backs up is lost with it.'
  const stats = await stat(folder).catch(() => null)
  if (!stats) return 'That folder can’t be reached. If it is on another drive, connect it and try again.'
  if (!stats.isDirectory()) return 'That is not a folder.'
  return access(folder, constants.W_OK).then(
    () => '',
    () => 'That folder can’t be written to. Choose another.',
  )
}
