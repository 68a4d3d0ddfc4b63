// The voice models on this computer, in the model hub's cache layout. Read from the disk: the voice engine need not
// start to say what is set up.

import { existsSync, readdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { LocalEngine } from '../../voice/catalog.ts'

function namesIn(folder: string) {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

export function voiceModels(folder: string, env = process.env) {
  const hubDir = env.HF_HUB_CACHE || join(env.HF_HOME || folder, 'hub')
  const repoDir = (repo: string) => join(hubDir, `models--${repo.replaceAll('/', '--')}`)

  function haveRepo(repo: string) {
    const snapshots = join(repoDir(repo), 'snapshots')
    return (
      namesIn(snapshots).some(name => existsSync(join(snapshots, name, 'config.json'))) &&
      !namesIn(join(repoDir(repo), 'blobs')).some(name => name.endsWith('.incomplete'))
    )
  }

  const remove = (repo: string) => rm(repoDir(repo), { recursive: true, force: true })

  return {
    repoDir,
    haveRepo,
    remove,
    /** A folder that is in use is left for next time. */
    async clearPartial({ repos }: LocalEngine) {
      for (const repo of repos) if (!haveRepo(repo)) await remove(repo).catch(() => {})
    },
  }
}

export type VoiceModels = ReturnType<typeof voiceModels>
