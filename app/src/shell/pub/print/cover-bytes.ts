import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'
import { idIn } from '../overview/cover-for.ts'

declare module '../../lib.ts' {
  interface Forge {
    pubCoverBytes: typeof pubCoverBytes
  }
}

const JPEG_ADDRESS = /^data:image\/jpeg;base64,([A-Za-z0-9+/]+={0,2})$/

/** The title's cover as a JPEG, in the shape it was made in; null when it has none, or it can't be drawn. */
export async function pubCoverBytes({ rec }: Desk, maxSide = 2560): Promise<Uint8Array | null> {
  if (!rec.parts.cover) return null
  const address = await QF.coverPicture(idIn(rec.parts.cover), maxSide).catch(() => '')
  const encoded = JPEG_ADDRESS.exec(address)?.[1]
  return encoded ? Uint8Array.from(atob(encoded), letter => letter.charCodeAt(0)) : null
}

QF.pubCoverBytes = pubCoverBytes
