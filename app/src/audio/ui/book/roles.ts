import type { Role } from '../../studio/types.ts'

/** The voices that a book has beside its characters' own. One narrator needs only the first. */
export const ROLES: readonly { role: Role; label: string; hint: string }[] = [
  { role: 'narrator', label: 'Narrator', hint: 'Reads everything that isn’t a quote' },
  { role: 'male', label: 'Men', hint: 'Men without their own voice' },
  { role: 'female', label: 'Women', hint: 'Women without their own voice' },
  { role: 'neutral', label: 'Others', hint: 'Anyone else' },
  { role: 'elder', label: 'Older people', hint: 'When the cast marks someone as old' },
  { role: 'child', label: 'Children', hint: 'When the cast marks someone as a child' },
]
