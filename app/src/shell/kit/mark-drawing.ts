/**
 * On a 128-unit grid: three open rings, each one stroke of a brush, broad opposite its gap and running out to a point on
 * both sides, round a dot of ink.
 */
export const MARK = [
  'M113.1 29.6A60 60 0 1 1 93.1 11.5A55.1 55.1 0 1 0 113.1 29.6Z',
  'M26.5 80.7A41 41 0 1 1 41.1 98A36.8 36.8 0 1 0 26.5 80.7Z',
  'M84.7 53A23.5 23.5 0 1 1 72.8 42.2A20 20 0 1 0 84.7 53Z',
  'M64 56a8 8 0 1 1 0 16a8 8 0 1 1 0-16Z',
].join('')

/** On a 24-unit grid: two rings as lines, two units wide, round a dot. */
export const SMALL_RINGS = 'M20.7 7A10 10 0 1 1 16.1 2.9M6.5 13.2A5.6 5.6 0 1 1 9.9 17.2'
export const SMALL_DOT = 'M12 10a2 2 0 1 1 0 4a2 2 0 1 1 0-4Z'
