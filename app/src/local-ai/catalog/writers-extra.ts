import { listOf } from './built-in.ts'
import files from './data/extra-files.json'
import models from './data/extra-writers.json'

/** Writers picked for long fiction, before the rules: whoever builds the working list checks and merges them. */
export const extraWriters = listOf(files, models)
