// Who speaks in a book, their voices, and how its words are said.

import type { Member } from '../../studio/types.ts'
import type { Booted, Host } from '../types.ts'
import { type Group, longJobs, type Media, media, type Plain } from './forward.ts'
import { fetchBrief } from './from-write.ts'

declare module '../table.ts' {
  interface AudioApi {
    'cast.scan': Media<'scanCast'>
    'cast.pause': Plain<'castPause'>
    'cast.stop': Plain<'castStop'>
    'cast.update': Media<'castUpdate'>
    'cast.add': Media<'castAdd'>
    'cast.merge': Media<'castMerge'>
    'cast.assign': Media<'assignQuote'>
    'cast.assignLine': Media<'assignLine'>
    'cast.main': (pid: string) => Pick<Member, 'key' | 'name' | 'lines' | 'gender'>[]
    'cast.voices': Media<'castVoices'>
    'cast.stopVoices': Plain<'stopCastVoices'>
    'cast.tellerVoice': Media<'tellerVoice'>
    'pronounce.set': Media<'pronounceSet'>
    'pronounce.suggest': Plain<'pronounceSuggest'>
    'pronounce.misreads': Plain<'pronounceMisreads'>
  }
}

export function castRequests(host: Host, booted: Booted) {
  const { studio } = booted
  const { shown, keptAwake } = longJobs(host, booted)

  return {
    async 'cast.scan'(pid, options) {
      await fetchBrief(host.ctx, studio.project(pid))
      return media(shown('cast', pid, () => studio.scanCast(pid, options)))
    },
    'cast.pause': (pid, on) => studio.castPause(pid, on),
    'cast.stop': pid => studio.castStop(pid),
    'cast.update': (pid, key, patch) => media(studio.castUpdate(pid, key, patch)),
    'cast.add': (pid, member) => media(studio.castAdd(pid, member)),
    'cast.merge': (pid, from, into) => media(studio.castMerge(pid, from, into)),
    'cast.assign': (pid, cid, pi, q, key) => media(studio.assignQuote(pid, cid, pi, q, key)),
    'cast.assignLine': (pid, cid, lineId, key) => media(studio.assignLine(pid, cid, lineId, key)),
    'cast.main': pid => studio.mainCast(pid).map(({ key, name, lines, gender }) => ({ key, name, lines, gender })),
    'cast.voices': (pid, keys) => media(keptAwake('castVoices', pid, () => studio.castVoices(pid, keys))),
    'cast.stopVoices': () => studio.stopCastVoices(),
    'cast.tellerVoice': (pid, options) => media(shown('teller', pid, () => studio.tellerVoice(pid, options))),
    'pronounce.set': (pid, written, spoken) => media(studio.pronounceSet(pid, written, spoken)),
    'pronounce.suggest': pid => studio.pronounceSuggest(pid),
    'pronounce.misreads': (pid, options) => studio.pronounceMisreads(pid, options),
  } satisfies Group
}
