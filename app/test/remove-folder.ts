import { rm } from 'node:fs/promises'

/**
 * A folder in which programs have worked: those of a browser that has ended may write on for a moment. Only `rm`, not
 * `rmSync`, looks with each try at what is there now.
 */
export const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 9 })
