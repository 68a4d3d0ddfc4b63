import type { Desktop } from '../types.ts'
import { assemble, type HostOptions } from './host.ts'
import { createWindows } from './window/index.ts'

/** The desktop for a computer with Chromium installed. One for each process. */
export const createDesktop = (options?: HostOptions): Desktop => assemble(createWindows, options)
