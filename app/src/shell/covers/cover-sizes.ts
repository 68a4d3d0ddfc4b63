/** The covers a book can have, in pixels. */
export const COVER_SIZES = [
  { id: 'ebook', name: 'E-book', note: 'Kindle and most stores · 1600 × 2560', w: 1600, h: 2560 },
  { id: 'print', name: 'Paperback front', note: '6 × 9 in at 300 dpi · 1800 × 2700', w: 1800, h: 2700 },
  { id: 'square', name: 'Audiobook', note: 'Square · 2400 × 2400', w: 2400, h: 2400 },
] as const

/** An unknown size is the e-book's. */
export const coverSize = (id: unknown) => COVER_SIZES.find(size => size.id === id) ?? COVER_SIZES[0]
