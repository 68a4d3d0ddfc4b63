export { linkIn, normalizeUrl } from './address.ts'
export { type FileOptions, importFile } from './importer.ts'
export { fromPaste, pasteTitle } from './plain/paste.ts'
export type { ImportedChapter, ImportOptions, ImportResult, ImportSource } from './result.ts'
