import settings from '../settings.json'
import files from './data/files.json'
import models from './data/models.json'

interface Row {
  id: string
  license: string
  components: Readonly<Record<string, string | undefined>>
}

const sources: Record<string, { address: string; sha256: string }> = settings.files
const licences: Record<string, string> = settings.licences
const pages: Record<string, string> = settings.modelPages

/** A file whose address and checksum are still to be filled in: the settings hold a number in place of its checksum. */
export const isOpen = (path = '') => /^0{56}/.test(sources[path]?.sha256 ?? '')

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
    // It can't be downloaded, yet it runs for whoever has its files from one of the maker's older apps.
    ...(Object.values(row.components).some(isOpen) && { retired: true }),
  })),
})

/** The list that the suite offers with no network at all, before the rules. */
export const builtIn = listOf(files, models)
