// The models behind a title, by family: sizes of one model under one licence are listed and offered once.

import { plural } from '../../../common/text.ts'
import type { ModelsBehind } from '../../../main/publish/pictures/types.ts'
import { QF_LICENCES } from '../../pub-rules/licences.ts'
import type { LicenceRow } from '../../pub-rules/types.ts'

/** What the record keeps. */
const MOST_MODELS = 16

export const KIND_WORDS: Record<LicenceRow['kind'], string> = {
  writer: 'Writes',
  art: 'Draws',
  voice: 'Narrates',
  listen: 'Listens',
}

export interface Listed {
  row: LicenceRow
  reason: string
  /** The suite saw it at work, so the person can't take it off. */
  fixed: boolean
}

export const familyName = (row: LicenceRow) => row.name.split(' · ')[0]

const sameFamily = (one: LicenceRow, other: LicenceRow) =>
  one.kind === other.kind && one.licence === other.licence && familyName(one) === familyName(other)

const isListed = (listed: readonly Listed[], row: LicenceRow) => listed.some(one => sameFamily(one.row, row))

function byId(given: string) {
  const id = given.toLowerCase()
  return QF_LICENCES.models.find(row => row.id === id || row.ids.includes(id))
}

const byName = (name: string) => QF_LICENCES.models.find(row => row.name.toLowerCase() === name.toLowerCase())

const rowOf = ({ id, name }: { id: string; name: string }) => byId(id) ?? byName(name)

/** `said` are the ids in the record; `unknown` the names of models that drew and that the table lacks. */
export function modelsOf(said: readonly string[], known: ModelsBehind | null) {
  const listed: Listed[] = []
  const unknown = new Set<string>()

  function seenAtWork(row: LicenceRow | undefined, name: string, reason: string) {
    if (!row) return void unknown.add(name)
    const there = listed.find(one => sameFamily(one.row, row))
    if (!there) listed.push({ row, reason, fixed: true })
    else if (!there.reason.toLowerCase().includes(reason.toLowerCase()))
      there.reason += `, ${reason[0].toLowerCase()}${reason.slice(1)}`
  }

  for (const model of known?.drew ?? [])
    seenAtWork(rowOf(model), model.name || model.id, `Drew ${plural(model.n, 'picture')} in this title`)
  if (known?.cover) seenAtWork(byName(known.cover) ?? byId(known.cover), known.cover, 'Drew the cover’s artwork')
  for (const row of said.map(byId))
    if (row && !isListed(listed, row)) listed.push({ row, reason: 'You said this title used it', fixed: false })
  return { listed, unknown: [...unknown] }
}

/** The first row of each family that is not listed. */
export const stillToOffer = (listed: readonly Listed[]) =>
  QF_LICENCES.models.filter(
    (row, at, rows) => !isListed(listed, row) && rows.findIndex(other => sameFamily(row, other)) === at,
  )

/** The models chosen on this computer now, where they are not listed. */
export function suggestions(listed: readonly Listed[], known: ModelsBehind | null) {
  const chosen = [
    [known?.writer, 'the writer chosen now'],
    [known?.art, 'the art model chosen now'],
  ] as const
  return chosen.flatMap(([model, which]) => {
    const row = model && rowOf(model)
    return row && !isListed(listed, row) ? [{ id: row.id, label: `${familyName(row)} (${which})` }] : []
  })
}

export const withModel = (said: readonly string[], id: string) => [...new Set([...said, id])].slice(0, MOST_MODELS)

export const withoutFamily = (said: readonly string[], family: LicenceRow) =>
  said.filter(id => {
    const row = byId(id)
    return !row || !sameFamily(row, family)
  })
