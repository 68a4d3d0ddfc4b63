// What an audiobook can be exported to. All that the suite knows of a format stands in its row.

interface Row {
  /** How the converter writes a file of each part, which ends in the format's name; null for one with a maker of its own. */
  readonly perPart: readonly string[] | null
  /** Lossy encoders add to the peaks. */
  readonly isLossy: boolean
  /** What the person chooses by; null for one that isn't offered. */
  readonly card: { readonly title: string; readonly text: string } | null
}

/** Of one constant bit rate, as stores ask. */
export const MP3 = ['-c:a', 'libmp3lame', '-b:a', '192k', '-write_xing', '0'] as const

export const FORMATS = {
  m4b: {
    perPart: null,
    isLossy: true,
    card: {
      title: 'One audiobook file (M4B)',
      text: 'Chapters, cover and details; what Apple Books, Audiobookshelf, Smart AudioBook Player and most audiobook apps want.',
    },
  },
  mp3: {
    perPart: MP3,
    isLossy: true,
    card: { title: 'MP3 files, one per chapter', text: 'Plays anywhere: car stereos, old players, phones.' },
  },
  store: {
    perPart: null,
    isLossy: true,
    card: {
      title: 'Files for audiobook stores',
      text: 'MP3 per chapter in the stores’ format, a retail sample, and a check against their rules, for Google Play Books, Kobo, Storytel and others.',
    },
  },
  flac: {
    perPart: ['-c:a', 'flac'],
    isLossy: false,
    card: { title: 'FLAC files, one per chapter', text: 'Lossless, for archiving or further editing.' },
  },
  wav: { perPart: ['-c:a', 'pcm_s16le'], isLossy: false, card: null },
} as const satisfies Record<string, Row>

export type ExportFormat = keyof typeof FORMATS
type WithMaker = { [Id in ExportFormat]: (typeof FORMATS)[Id]['perPart'] extends null ? Id : never }[ExportFormat]
export type PerPart = Exclude<ExportFormat, WithMaker>

/** In the order in which they are offered. */
export const FORMAT_IDS = Object.keys(FORMATS) as ExportFormat[]
export const isPerPart = (format: ExportFormat): format is PerPart => !!FORMATS[format].perPart
