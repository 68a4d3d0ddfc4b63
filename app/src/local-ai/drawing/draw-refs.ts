import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../common/values.ts'
import { takesRefImages } from '../catalog/catalog.ts'
import type { ArtModel } from '../types.ts'

const LOOKED_AT = 6
const USED = 2
const MAX_BYTES = 3_000_000
/** Base64 takes four characters for three bytes; a few more name the type. */
const MAX_CHARS = (MAX_BYTES / 3) * 4 + 100

const DATA_ADDRESS = /^data:image\/(?:png|jpe?g);base64,([A-Za-z0-9+/]+={0,2})$/
const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47])
const JPEG = Buffer.from([0xff, 0xd8])

const startsWith = (bytes: Buffer, mark: Buffer) => bytes.subarray(0, mark.length).equals(mark)

/** A picture from a page: its bytes decide what it is, whatever its address says. */
function picture(ref: unknown) {
  const address = isRecord(ref) ? ref.url : ref
  if (typeof address !== 'string' || address.length > MAX_CHARS) return null
  const [, code] = DATA_ADDRESS.exec(address) ?? []
  const bytes = Buffer.from(code ?? '', 'base64')
  if (!bytes.length || bytes.length > MAX_BYTES) return null
  if (startsWith(bytes, PNG)) return { bytes, ending: 'png' }
  return startsWith(bytes, JPEG) ? { bytes, ending: 'jpg' } : null
}

/** Writes up to two reference pictures into the picture's work folder, for a model that draws from them. */
export async function refFiles(model: Pick<ArtModel, 'components'>, refs: unknown, workFolder: string) {
  if (!Array.isArray(refs) || !takesRefImages(model)) return []
  const files: string[] = []
  for (const ref of refs.slice(0, LOOKED_AT)) {
    if (files.length === USED) break
    const found = picture(ref)
    if (!found) continue
    const file = join(workFolder, `ref-${files.length + 1}.${found.ending}`)
    await writeFile(file, found.bytes, { mode: 0o600 })
    files.push(file)
  }
  return files
}
