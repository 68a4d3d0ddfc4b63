import type { Taken } from '../../own-pages/messages.ts'

const MOST_FILES = 5000

const entryFiles = (entry: FileSystemFileEntry) => new Promise<File>((resolve, reject) => entry.file(resolve, reject))
const entryList = (reader: FileSystemDirectoryReader) =>
  new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject))

async function walk(entry: FileSystemEntry, into: Taken[]): Promise<void> {
  if (into.length >= MOST_FILES) return
  if (entry.isFile) {
    into.push({ file: await entryFiles(entry as FileSystemFileEntry), name: entry.fullPath.replace(/^\//, '') })
    return
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader()
  // It hands out a hundred at a time.
  for (let part = await entryList(reader); part.length; part = await entryList(reader)) {
    for (const child of part) await walk(child, into)
  }
}

/** Every file of a drop, also those in its folders. To be called while the drop's event lasts. */
export async function filesOf(data: DataTransfer): Promise<Taken[]> {
  const plain = [...data.files].map(file => ({ file, name: file.name }))
  const entries = [...data.items].map(item => item.webkitGetAsEntry())
  if (!entries.some(entry => entry?.isDirectory)) return plain
  const files: Taken[] = []
  for (const entry of entries) if (entry) await walk(entry, files)
  return files
}
