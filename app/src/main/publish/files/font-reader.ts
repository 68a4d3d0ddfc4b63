import { createRequire } from 'node:module'
import type Fontkit from '@pdf-lib/fontkit'

/** Required, not imported: an import first reads through its two megabytes for the names it exports. */
export const fontkit: typeof Fontkit = createRequire(import.meta.url)('@pdf-lib/fontkit')
