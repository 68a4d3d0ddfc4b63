// A store's rules for files and money, put into sentences.

import type { StoreRow } from '../../pub-rules/types.ts'
import { money } from '../kit/figures.ts'

/** One without a lead-in is a note on the line before it. */
export interface FileLine {
  icon?: string
  lead?: string
  text: string
}

type Part = string | 0 | false | null

const capitals = (kinds: readonly string[], between: string) => kinds.map(kind => kind.toUpperCase()).join(between)

const sentence = (parts: Part[], note = '') => [parts.filter(Boolean).join(' · '), note].filter(Boolean).join('. ')

function cover({ w, h, minW, minH, types, maxMb, note }: NonNullable<StoreRow['cover']>) {
  const least = w ? `no smaller than ${minW} × ${minH}` : `at least ${minW} × ${minH} dots`
  const sizes = [w && h && `${w} × ${h} dots`, minW && minH && (minW !== w || minH !== h) && least]
  return sentence([...sizes, capitals(types, ' or '), maxMb && `up to ${maxMb} MB`], note)
}

function sound({ format, bitrate, sampleRate, channels, rms, peak, noiseFloor, note }: NonNullable<StoreRow['audio']>) {
  const levels = [rms && `loudness ${rms}`, peak && `peaks ${peak}`, noiseFloor && `noise floor ${noiseFloor}`]
  return sentence([format, bitrate, sampleRate, channels, ...levels], note)
}

function pages({ width, maxHeight, types, maxMb, perEpisode, note }: NonNullable<StoreRow['images']>) {
  const sizes = [width && `${width} dots wide`, maxHeight && `up to ${maxHeight} tall`]
  const limits = [maxMb && `${maxMb} MB each at most`, perEpisode && `${perEpisode} an episode at most`]
  return sentence([...sizes, capitals(types, ' or '), ...limits], note)
}

export function fileLines(store: StoreRow): FileLine[] {
  const { takes, maxMb, note } = store.files
  const kinds = sentence([capitals(takes, ', '), maxMb && `up to ${maxMb} MB`])
  const wrap = store.print?.coverFile || 'One PDF with the back, the spine and the front.'
  return [
    takes.length ? { icon: 'file-text', lead: 'It takes: ', text: kinds } : null,
    note ? { text: note } : null,
    store.cover && { icon: 'image', lead: 'Cover: ', text: cover(store.cover) },
    store.print && { icon: 'printer', lead: 'Printed cover: ', text: wrap },
    store.audio && { icon: 'headphones', lead: 'Sound: ', text: sound(store.audio) },
    store.images && { icon: 'book-image', lead: 'Pages: ', text: pages(store.images) },
  ].filter(line => line !== null)
}

export function moneyLines({ pays, preorder, price }: StoreRow) {
  if (!pays && !preorder && !price.note) return []
  const range = [
    price.min && `from ${money(price.min, price.currency)}`,
    price.max && `up to ${money(price.max, price.currency)}`,
  ].filter(Boolean)
  const lines = [
    pays,
    range.length ? `Price: ${range.join(' ')}.` : '',
    price.note,
    preorder && `Pre-orders: ${preorder}`,
  ]
  return lines.filter(Boolean)
}
