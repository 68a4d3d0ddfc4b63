// What a book's copy in the account library has of its project.

export const APP = 'xandrel-audio'

/** Everything else of a project stays on its computer. */
const SHARED = [
  'version',
  'id',
  'title',
  'author',
  'narratorCredit',
  'created',
  'updated',
  'source',
  'settings',
  'cast',
  'pronounce',
  'credits',
  'description',
  'year',
] as const

export const sharedOf = (record: Partial<Record<(typeof SHARED)[number], unknown>>) =>
  Object.fromEntries(SHARED.filter(name => record[name] !== undefined).map(name => [name, record[name]]))
