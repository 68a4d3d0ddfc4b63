// Free memory against what the model needs.

import type { MemoryState } from './memory-state.ts'
import { at, write } from './page.ts'
import { fmt, wordingFor } from './wording.ts'

function needLine(state: MemoryState, total: number) {
  const { need, platform } = state
  if (!need) return `This computer has ${fmt(total)} GB of memory.`
  const end = platform === 'darwin' ? ' (macOS makes the rest by compressing memory).' : '.'
  const needs = `${need.name} needs about ${fmt(need.targetGB)} GB to spare on this ${fmt(total)} GB computer`
  return wordingFor(state).verb + needs + end
}

function badgeFor({ enough, moreGB, pressure }: MemoryState) {
  if (enough) return { tone: 'good', text: 'Enough memory' }
  const text = moreGB > 0 ? `About ${fmt(moreGB)} GB more needed` : 'Memory is tight'
  return { tone: pressure === 'critical' ? 'bad' : 'warn', text }
}

function leadFor(state: MemoryState) {
  const words = wordingFor(state)
  if (!state.enough) return words.quit
  if (state.waiting) return words.starting
  return state.drawing ? words.busy : words.idle
}

export function renderMeter(state: MemoryState) {
  const { need, spareGB: spare } = state
  const total = state.totalGB || 1
  const target = need?.targetGB ?? 0
  const scale = Math.max(total * 0.6, target * 1.4, spare * 1.1, 4)

  write(at('spare'), fmt(spare))
  const meter = at('meter')
  meter.classList.toggle('enough', state.enough)
  meter.setAttribute('aria-valuemax', String(Math.round(scale)))
  meter.setAttribute('aria-valuenow', String(spare))
  meter.setAttribute('aria-valuetext', `${fmt(spare)} GB`)
  at('fill').style.width = `${Math.min(100, (spare / scale) * 100)}%`
  at('mark').hidden = !need
  at('mark').style.left = `${Math.min(99, (target / scale) * 100)}%`
  at('mark').classList.toggle('far', target > scale / 2)
  write(at('mark-label'), `needed ${fmt(target)} GB`)
  write(at('need'), needLine(state, total))

  const { tone, text } = badgeFor(state)
  at('badge').dataset.tone = tone
  write(at('badge'), text)
  write(at('lead'), leadFor(state))
  at('wait').hidden = !state.waiting
  write(at('wait-line'), `${wordingFor(state).waitLine} Closing this window stops the wait.`)
}
