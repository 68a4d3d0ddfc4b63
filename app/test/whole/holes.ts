// What a computer's records name and its disk lacks: sentences that count as recorded, and pictures that a cover or a
// title shows.

import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { readJson } from '../../src/common/files/json-file.ts'
import { listOf, recordOf, stringOf } from '../../src/common/values.ts'

/**
 * A folder that does not exist gives an empty list, so a profile without covers, for example, has
 * no holes there. Loose files are passed over.
 */
const foldersIn = (folder: string) =>
  existsSync(folder)
    ? readdirSync(folder, { withFileTypes: true }).flatMap(entry =>
        entry.isDirectory() ? join(folder, entry.name) : [],
      )
    : []

function soundsOf(book: string) {
  const chapters = listOf(recordOf(readJson(join(book, 'project.json'))).chapters).map(entry => recordOf(entry).id)
  return chapters.flatMap(id => {
    const file = join(book, 'chapters', `${id}.json`)
    // The missing chapter file is itself the hole: its path goes on to holesIn, which finds that
    // it is not there.
    if (!existsSync(file)) return [file]
    const lines = listOf(recordOf(JSON.parse(readFileSync(file, 'utf8'))).lines).map(recordOf)
    // The index picks one of the line's takes: with two takes and index 1, the second one's file
    // must exist. An index that finds nothing adds nothing, as no sound is claimed.
    const chosen = lines.flatMap(({ takes, take }) => listOf(takes)[Number(take)] ?? [])
    return chosen.map(take => join(book, 'audio', String(id), stringOf(recordOf(take).file)))
  })
}

/**
 * The last names say where the pictures lie: beside the record for a cover, in its “art” folder
 * for a title.
 */
const picturesOf = (folder: string, record: string, ...below: string[]) => {
  const { arts, art } = recordOf(readJson(join(folder, record)))
  return [...listOf(arts), ...listOf(art)].map(picture => join(folder, ...below, stringOf(recordOf(picture).file)))
}

export function holesIn(profile: string) {
  const named = [
    ...foldersIn(join(profile, 'audio/projects')).flatMap(soundsOf),
    ...foldersIn(join(profile, 'covers')).flatMap(cover => picturesOf(cover, 'project.json')),
    ...foldersIn(join(profile, 'records')).flatMap(title => picturesOf(title, 'record.json', 'art')),
  ]
  return named.filter(file => !existsSync(file))
}
