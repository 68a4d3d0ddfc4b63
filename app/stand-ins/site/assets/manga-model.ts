// A comic, as the studio, its files and the account hold it.

import { listOf, recordOf, stringOf } from '../../../src/common/values.ts'

export const FORMATS = ['manga', 'comic', 'webtoon'] as const
export type Format = (typeof FORMATS)[number]

export interface Panel {
  scene: string
  /** What is said in it. */
  line: string
  /** A data address; '' until it is drawn. */
  art: string
  /** The picture that the last drawing took the place of. */
  earlier: string
}

export interface Project {
  id: string
  /** 0 until the account has it. */
  cloudProjectId: number
  title: string
  /** By the clock of the computer that changed it. */
  changedAt: number
  format: Format
  rightToLeft: boolean
  /** At least one, each of four panels. */
  pages: Panel[][]
}

export const isPicture = (address: string) => /^data:image\/(?:png|jpeg);base64,[A-Za-z0-9+/=]+$/.test(address)

const pictureOf = (address: unknown) => (isPicture(stringOf(address)) ? stringOf(address) : '')

export const pageOf = (panels?: unknown): Panel[] =>
  Array.from({ length: 4 }, (_, n) => {
    const { scene, line, art, earlier } = recordOf(listOf(panels)[n])
    return { scene: stringOf(scene), line: stringOf(line), art: pictureOf(art), earlier: pictureOf(earlier) }
  })

/** A whole project, whatever is given. */
export function projectOf(given: unknown): Project {
  const { id, cloudProjectId, title, changedAt, format, rightToLeft, pages } = recordOf(given)
  const known = FORMATS.find(name => name === format) ?? 'manga'
  return {
    id: stringOf(id) || crypto.randomUUID(),
    cloudProjectId: Number(cloudProjectId) || 0,
    title: stringOf(title).slice(0, 200),
    changedAt: Number(changedAt) || 0,
    format: known,
    rightToLeft: Boolean(rightToLeft ?? known === 'manga'),
    pages: listOf(pages).length ? listOf(pages).map(pageOf) : [pageOf()],
  }
}

export const hasWork = ({ title, pages }: Project) =>
  Boolean(title) || pages.flat().some(({ scene, line, art }) => scene || line || art)
