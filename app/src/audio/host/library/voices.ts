// The person's own voices go with the books that use them, so that a book sounds the same on another computer.

import { mkdirSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import { isId } from '../../book/project/project-files.ts'
import type { ProjectRecord } from '../../book/project/records.ts'
import type { VoiceLibrary } from '../../voice/library.ts'
import type { LibrarySite } from './site.ts'

const CARD = ['label', 'gender', 'accent', 'age', 'description', 'sampleText', 'source', 'design'] as const

const cardOf = (voice: Record<string, unknown>) => Object.fromEntries(CARD.map(name => [name, voice[name]]))

function ownVoiceKeys({ cast, settings }: ProjectRecord) {
  const ids = [...cast.map(({ voice }) => voice), ...Object.values(settings.voices)].map(stringOf)
  return new Set(ids.filter(id => id.startsWith('my:')).map(id => id.slice(3)))
}

export function sharedVoices(site: LibrarySite, voices: Pick<VoiceLibrary, 'get' | 'myDir'>) {
  const sent = new Set<string>()

  async function getVoice(key: string) {
    if (!isId(key) || voices.get(`my:${key}`)) return
    const { card, wav } = await site.call(`voice_get&key=${key}`)
    const sample = Buffer.from(stringOf(wav), 'base64')
    if (!sample.length) return
    const file = `${key}.wav`
    mkdirSync(voices.myDir, { recursive: true })
    writeFileAtomic(join(voices.myDir, file), sample)
    const kept = { ...cardOf(recordOf(card)), key, file, saved: Date.now() }
    writeFileAtomic(join(voices.myDir, `${key}.json`), JSON.stringify(kept, null, 1))
  }

  return {
    /** Each goes once a run. `signal` fires when the account leaves. */
    async saveVoicesOf(book: ProjectRecord, signal: AbortSignal) {
      for (const key of ownVoiceKeys(book)) {
        const voice = !sent.has(key) && voices.get(`my:${key}`)
        if (!voice || voice.newer) continue
        const wav = await readFile(join(voices.myDir, String(voice.file)), 'base64')
        await site.call('voice_save', { key, card: cardOf(voice), wav }, signal)
        sent.add(key)
      }
    },
    /** One that can't be had is passed over: the recording says so when it gets there. */
    async getVoicesOf(book: ProjectRecord) {
      for (const key of ownVoiceKeys(book)) await getVoice(key).catch(() => {})
    },
    /** Another account has none of them. */
    forgetSent: () => sent.clear(),
  }
}
