import settings from '../settings.json'
import files from './data/files.json'
import models from './data/models.json'

interface Row {
  id: string
  license: string
}

const sources: Record<string, { address: string; sha256: string }> = settings.files
const licences: Record<string, string> = settings.licences
const pages: Record<string, string> = settings.modelPages

/** One of the suite's own lists: models and sizes from the data, addresses and checksums from the settings. */
export const listOf = (sizes: Record<string, number>, rows: readonly Row[]) => ({
  files: Object.fromEntries(
    Object.entries(sizes).map(([path, size]) => [
      path,
      { url: `${settings.modelHub}/${sources[path]?.address}`, size, sha256: sources[path]?.sha256 },
    ]),
  ),
  models: rows.map(row => ({
    ...row,
    licenseUrl: pages[row.id] ? `${settings.modelHub}/${pages[row.id]}` : licences[row.license],
  })),
})

/** The list that the suite offers with no network at all, before the rules. */
export const builtIn = listOf(files, models)
