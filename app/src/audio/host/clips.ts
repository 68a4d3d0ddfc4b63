// The clips shipped with the suite, by which a voice is heard before anything is downloaded.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Clip } from '../../main/ai/types.ts'
import { mediaUrl } from './media.ts'

const DEMOS = [
  ['solo', 'A passage read by one narrator'],
  ['duet', 'Two people talking'],
  ['cast', 'A scene with a full cast'],
] as const

export type DemoScene = (typeof DEMOS)[number][0]

/** Nothing else of the resources folder is ever given out. */
const CLIP_PATHS = [
  /^samples\/[a-z0-9.-]+-(solo|duet|cast)\.m4a$/,
  /^samples\/voices\/(kokoro|edge)\/[\w-]+\.m4a$/,
  /^voices\/[a-z0-9_-]+\.wav$/,
]

/** The file of a clip named from the resources folder; null when it is no clip, or not shipped. */
export function clipFile(resources: string, path: string) {
  if (!CLIP_PATHS.some(form => form.test(path))) return null
  const file = join(resources, ...path.split('/'))
  return existsSync(file) ? file : null
}

/** How many of some voices or engines can be heard before a download: what is said of them hangs on it. */
export type Hearable = 'all' | 'some' | 'none'

export function hearable<Item>(items: readonly Item[], hasClip: (item: Item) => unknown): Hearable {
  if (!items.some(hasClip)) return 'none'
  return items.every(hasClip) ? 'all' : 'some'
}

/** How the shell's pages play a clip. */
export const sampleUrl = (path: string) => `qf-media://sample/${path.split('/').map(encodeURIComponent).join('/')}`

/** Where the clip of a Kokoro or Edge voice would be. */
export const voiceClip = (engineId: string, voiceId: string) =>
  `samples/voices/${engineId}/${voiceId.replace(`${engineId}:`, '')}.m4a`

const demoClip = (engineId: string, scene: DemoScene) => `samples/${engineId}-${scene}.m4a`

/** Where an engine's demo scenes would be. */
export const demoClips = (engineId: string) => DEMOS.map(([scene]) => demoClip(engineId, scene))

const demosOf = (resources: string, engineId: string) =>
  DEMOS.flatMap(([scene, label]) => {
    const path = demoClip(engineId, scene)
    const file = clipFile(resources, path)
    return file ? { scene, label, path, file } : []
  })

/** An engine's demo scenes for AI set-up. */
export const setupDemos = (resources: string, engineId: string): Clip[] =>
  demosOf(resources, engineId).map(({ scene, label, path }) => ({ id: `demo:${scene}`, label, url: sampleUrl(path) }))

export type WithSamples<View extends { local: readonly unknown[] }> = Omit<View, 'local'> & {
  local: (View['local'][number] & { samples?: Partial<Record<DemoScene, string>> })[]
}

/** The engines' cards with their demo scenes, for the audiobook page. */
export function withSamples<View extends { local: readonly { id: string }[] }>(
  resources: string,
  engines: View,
): WithSamples<View> {
  const local = engines.local.map(card => {
    const demos = demosOf(resources, card.id).map(({ scene, file }) => [scene, mediaUrl(file)])
    return demos.length ? { ...card, samples: Object.fromEntries(demos) } : card
  })
  return { ...engines, local }
}
