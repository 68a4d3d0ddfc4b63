// The Quillane voices and the person's own are copied from a recording, which takes an engine that not every computer runs.

import { h } from '../../../shell/kit/elements.ts'
import { engineName } from '../frame/page-state.ts'
import { note } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { cannotRun } from './voice-words.ts'

const COPYING = ['qwen-1.7b', 'qwen-0.6b']

/** Why no book can use such a voice on this computer, and what would help; null when one can, or when it is not known. */
export async function whyUnusable() {
  A.state.engines ??= await A.call('voice.engines').catch(() => null)
  const engines = A.state.engines?.local.filter(({ id }) => COPYING.includes(id)) ?? []
  if (!engines.length || engines.some(engine => !cannotRun(engine))) return null
  // The last is the one that asks least.
  const { fit } = engines.at(-1)!
  return `They need Qwen3-TTS, which can’t run here.${fit.rating === 'no' ? ` ${fit.why}` : ''}`
}

export const unusableNote = (voices: 'voices of your own' | 'the Quillane voices', why: string, action?: HTMLElement) =>
  note('warn', [h('b', `Books can’t use ${voices} on this computer.`), ` ${why}`], { action })

/** While new books record with voices of another kind; null when they can have these, or nothing is chosen yet. */
export function otherEngineNote(action: HTMLElement) {
  const { engine = '' } = A.state.info.prefs
  const name = !COPYING.includes(engine) && engineName(engine)
  return name
    ? note('', `These voices are for books that record with Qwen3-TTS. New books use ${name}.`, { action })
    : null
}
