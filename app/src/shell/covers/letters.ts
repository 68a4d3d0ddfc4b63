// The page's vector lettering, with its outlines from the main process.

import { QF } from '../lib.ts'
import { vectorLettering } from './vector-lettering.ts'

export type * from './vector-lettering.ts'

export const QFLetters = vectorLettering(requests => QF.call('covers.shape', requests))

if (typeof window !== 'undefined') Object.assign(window, { QFLetters })
