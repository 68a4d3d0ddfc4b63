import type { Role } from '../../studio/types.ts'

interface RoleRow {
  role: Role
  label: string
  hint: string
}

export const ONE_NARRATOR: RoleRow = { role: 'narrator', label: 'Narrator', hint: 'Reads everything, quotes included' }

/** The voices that a book with a full cast has beside its characters' own. */
export const ROLES: readonly RoleRow[] = [
  { role: 'narrator', label: 'Narrator', hint: 'Reads everything that isn’t a quote' },
  { role: 'male', label: 'Men', hint: 'Men without their own voice' },
  { role: 'female', label: 'Women', hint: 'Women without their own voice' },
  { role: 'neutral', label: 'Others', hint: 'Anyone else' },
  { role: 'elder', label: 'Older people', hint: 'When the cast marks someone as old' },
  { role: 'child', label: 'Children', hint: 'When the cast marks someone as a child' },
]
