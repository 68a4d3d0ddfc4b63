import type { Group, Part, Zone } from './record.ts'

/** What a stack starts from. */
export const ZONE: Readonly<Record<Zone, Readonly<Group>>> = {
  top: { y: 0.06, anchor: 'top' },
  middle: { y: 0.5, anchor: 'middle' },
  bottom: { y: 0.94, anchor: 'bottom' },
}

/** What a part starts from. */
export const PART: Readonly<Omit<Part, 'id' | 'role' | 'style'>> = {
  text: '',
  group: '',
  gap: 0,
  font: 'Montserrat',
  weight: 400,
  italic: false,
  upper: true,
  tracking: 0,
  size: 0.05,
  fitW: 0,
  maxW: 0.88,
  x: 0.5,
  y: 0.5,
  align: 'center',
  rotate: 0,
  warp: { kind: 'none', amt: 0 },
  plate: null,
  hidden: false,
  ornament: '',
  badge: '',
}
