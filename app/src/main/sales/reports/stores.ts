import type { SaleFormat } from '../../../common/records/sales-row.ts'

/** The stores whose reports are read. Their ids stand in the ledger; the desk's checklist has a set of its own. */
export const STORES = [
  { id: 'amazon', name: 'Amazon KDP' },
  { id: 'd2d', name: 'Draft2Digital' },
  { id: 'kobo', name: 'Kobo Writing Life' },
  { id: 'google', name: 'Google Play Books' },
  { id: 'apple', name: 'Apple Books' },
  { id: 'bn', name: 'Barnes & Noble Press' },
  { id: 'ingram', name: 'IngramSpark' },
  { id: 'acx', name: 'ACX (Audible)' },
  { id: 'inaudio', name: 'Voices by INaudio (Findaway Voices)' },
  { id: 'streetlib', name: 'StreetLib' },
  { id: 'publishdrive', name: 'PublishDrive' },
  { id: 'other', name: 'Another store' },
] as const

/** A saved list brought back in: its lines keep the stores they were sold in. */
export const OWN = { id: 'own', name: 'A list saved from this app' } as const
export const HAND = { id: 'hand', name: 'By hand' } as const

export type StoreId = (typeof STORES)[number]['id'] | typeof OWN.id

export const STORE_NAME: ReadonlyMap<string, string> = new Map([...STORES, OWN, HAND].map(({ id, name }) => [id, name]))

export const FORM_NAME: Readonly<Record<SaleFormat, string>> = {
  ebook: 'E-book',
  print: 'Print',
  audio: 'Audiobook',
  pages: 'Pages read',
  other: 'Other',
}

/** The columns of the list that the ledger is saved as and read back from. */
export const EXPORT_HEAD = [
  'Date',
  'Store',
  'Title',
  'Author',
  'ISBN or ASIN',
  'Form',
  'Market',
  'Copies',
  'Returned',
  'Given away',
  'Pages read',
  'Paid to you',
  'Currency',
  'Your title',
  'Report',
  'Note',
] as const
