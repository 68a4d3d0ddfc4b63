// What random histories lose of the backup: two computers share its folder, edit, record, back up and bring back; clocks are
// wrong, runs are killed or stopped, drives are full or taken by turns, and a disk comes back from an old image. A state is
// lost when nothing anywhere comes from it any more, when the copy had it and has it no longer, when a whole run leaves it
// out, or when the copy holds it and offers it to nobody.
//
//   npm run bench -- histories images        only that row; with -v each that lost something is told step by step

import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { below, chance, count, isLong, pick, seed, showCounts, wanted } from '../../../test/figures.ts'
import { COPY, MANIFEST } from './names.ts'

const [MINUTE, HOUR, DAY] = [60_000, 3_600_000, 86_400_000]
/** `off` is how far one computer's clock is off. */
type Row = { off?: number; drives?: number; kills?: true; images?: true; full?: true }
const ROWS: Record<string, Row> = {
  'right clocks': {},
  'minutes off': { off: 20 * MINUTE },
  'hours off': { off: 9 * HOUR },
  'a year off': { off: -365 * DAY },
  'kills and stops': { kills: true },
  images: { images: true },
  'two drives by turns': { drives: 2 },
  'a full drive': { full: true },
  'all of it': { off: 9 * HOUR, kills: true, images: true, full: true },
}
const HISTORIES = 100

const ENDLESS = { writes: Infinity, room: Infinity, looks: Infinity }
/** A kill writes nothing from some write on; a full drive refuses new files; a stop is seen at some look. */
const left = { ...ENDLESS }
let drivesAt = '\0'
for (const does of ['rename', 'link', 'writeFile', 'copyFile', 'mkdir', 'unlink', 'utimes']) {
  const name = `${does}Sync`
  const real: (...given: unknown[]) => unknown = Reflect.get(fs, name)
  Reflect.set(fs, name, (...given: unknown[]) => {
    const isNew = !/rename|unlink/.test(name) && given.slice(0, 2).some(path => String(path).startsWith(drivesAt))
    if (isNew && --left.room < 0) throw Object.assign(new Error('full'), { code: 'ENOSPC' })
    if (--left.writes < 0) throw Object.assign(new Error('killed'), { code: 'EKILL' })
    return real(...given)
  })
}
syncBuiltinESMExports()
const { load } = Atomics
Atomics.load = ((stop: Int32Array, at: number) => (--left.looks < 0 ? 1 : load(stop, at))) as typeof load
// Only now, so that they meet this disk.
const { updateCopy } = await import('./update-copy.ts')
const { bringBack } = await import('./bring-back.ts')

const KINDS = [
  { kind: 'covers', folder: 'covers', record: 'project.json' },
  { kind: 'titles', folder: 'records', record: 'record.json' },
  { kind: 'audiobooks', folder: 'audio', record: 'project.json' },
] as const
type Said = { state: string; updated: number; takes: string[]; progress: { done: number } }
type Thing = { own: (typeof KINDS)[number]; id: string; said?: Said }
type Computer = { home: string; off: number; image?: string }

const job = { progress() {}, handOver() {} }
const stop = new Int32Array(new SharedArrayBuffer(4))

/** Answers what was lost, behind all that happened; nothing when nothing was. */
function history(row: Row) {
  const root = fs.mkdtempSync(join(tmpdir(), 'history-'))
  const [told, losses]: string[][] = [[], []]
  const tell = ({ home }: Computer, does: string) => told.push(`${home.slice(root.length + 1)} ${does}`)
  const parents = new Map<string, string | undefined>()
  const comesFrom = (state: string | undefined, other: string): boolean =>
    !!state && (state === other || comesFrom(parents.get(state), other))
  /** Notes those of the states that nothing among the others comes from. */
  const compare = (states: string[], others: string[], how: string) =>
    losses.push(...states.filter(one => !others.some(other => comesFrom(other, one))).map(one => `${one} ${how}`))

  const made = (name: string) => fs.mkdirSync(join(root, name), { recursive: true })!
  const drives = Array.from({ length: row.drives ?? 1 }, (_, n) => made(`drive${n}`))
  drivesAt = join(root, 'drive')
  const computers: Computer[] = ['A', 'B'].map(name => ({ home: made(name), off: 0 }))
  pick(computers).off = row.off ?? 0
  let [drive, computer] = [drives[0], computers[0]]
  let [time, tick] = [Date.UTC(2026, 0, 1), 0]
  Date.now = () => time + computer.off + (tick++ % 1000)

  const thingsIn = (top: string, name: 'kind' | 'folder') =>
    KINDS.flatMap(own => {
      const folder = join(top, own[name])
      return (fs.existsSync(folder) ? fs.readdirSync(folder) : []).flatMap((id): Required<Thing>[] => {
        const file = join(folder, id, own.record)
        return fs.existsSync(file) ? [{ own, id, said: JSON.parse(fs.readFileSync(file, 'utf8')) }] : []
      })
    })
  const statesAt = ({ home }: Computer) => thingsIn(home, 'folder').map(({ said }) => said.state)
  function offered(of = drive) {
    const manifest = join(of, COPY, MANIFEST)
    if (!fs.existsSync(manifest)) return []
    const { files } = JSON.parse(fs.readFileSync(manifest, 'utf8'))
    const listed = thingsIn(join(of, COPY), 'kind').filter(({ own, id }) => files[`${own.kind}/${id}/${own.record}`])
    return listed.map(({ said }) => said.state)
  }
  const alive = () => [...computers.flatMap(statesAt), ...drives.flatMap(each => offered(each))]

  /** An edit, or for an audiobook a stretch of recording, which is no edit. */
  function save({ own: { kind, folder, record }, id, said }: Thing) {
    const state = `s${parents.size}`
    parents.set(state, said?.state)
    const isBook = kind === 'audiobooks'
    const records = isBook && said && chance() < 0.6
    const takes = [...(said?.takes ?? []), `${state}.0.wav`]
    const done = (said?.progress.done ?? 0) + (records ? 1 + below(300) : 0)
    const updated = records ? said.updated : Date.now()
    const sound = { [`audio/c1/${takes.at(-1)}`]: state, 'chapters/c1.json': JSON.stringify({ state, takes }) }
    const says = { id, title: id, updated, state, takes, progress: { lines: 5000, done } }
    const files = { ...(isBook ? sound : { 'art.png': state }), [record]: JSON.stringify(says) }
    for (const [path, text] of Object.entries(files)) {
      const file = join(computer.home, folder, id, path)
      fs.mkdirSync(dirname(file), { recursive: true })
      fs.writeFileSync(file, text)
      fs.utimesSync(file, Date.now() / 1000, Date.now() / 1000)
    }
    tell(computer, `${records ? 'records' : 'saves'} ${kind}/${id}: ${state} from ${said?.state ?? 'nothing'}`)
  }

  const places = () => KINDS.map(({ kind, folder }) => ({ kind, folder: join(computer.home, folder) }))
  function backUp() {
    const fate = row.kills ? chance() : 1
    if (fate < 0.25) left.writes = below(20)
    else if (fate < 0.45) left.looks = below(30)
    if (row.full && chance() < 0.25) left.room = below(20)
    const isWhole = Math.min(...Object.values(left)) === Infinity
    let failed = 0
    try {
      failed = updateCopy({ root: join(drive, COPY), sources: places(), stop }, job).failed
    } catch (error) {
      if (isWhole) losses.push(`failed: ${(error as Error).stack}`)
    }
    Object.assign(left, ENDLESS)
    tell(computer, `backs up to ${drives.indexOf(drive)}${isWhole ? '' : ', cut off'}`)
    if (isWhole && !failed) compare(statesAt(computer), offered(), 'was left out')
  }
  function takeBack() {
    if (!fs.existsSync(join(drive, COPY, MANIFEST))) return
    bringBack({ folder: drive, places: places(), stop }, job)
    tell(computer, 'brings back')
  }
  function useImage() {
    const isMade = !computer.image || chance() < 0.4
    computer.image ??= `${computer.home}-image`
    const [from, to] = isMade ? [computer.home, computer.image] : [computer.image, computer.home]
    fs.rmSync(to, { recursive: true, force: true })
    fs.cpSync(from, to, { recursive: true, preserveTimestamps: true })
    tell(computer, isMade ? 'makes an image' : 'returns to its image')
  }

  for (const own of KINDS) save({ own, id: `${own.kind}-aaa` })
  backUp()
  computer = computers[1]
  takeBack()
  for (let steps = 8 + below(20); steps > 0 && !losses.length; steps--) {
    time += Math.round(MINUTE * ((3 * DAY) / MINUTE) ** chance())
    drive = pick(drives)
    computer = pick(computers)
    const [before, inCopy] = [alive(), offered()]
    const things = thingsIn(computer.home, 'folder')
    const dice = chance()
    if (dice < 0.4 && things.length) save(pick(things))
    else if (dice < 0.45) save({ own: pick(KINDS), id: `p${parents.size}bbb` })
    else if (dice < 0.8) backUp()
    else if (dice < 0.88 || !row.images) takeBack()
    else {
      useImage()
      // What only that disk had went with it.
      continue
    }
    compare(before, alive(), 'is nowhere')
    compare(inCopy, offered(), 'is gone from the copy')
  }
  computer = { home: made('new'), off: 0 }
  takeBack()
  compare(offered(), statesAt(computer), 'doesn’t come back')
  fs.rmSync(root, { recursive: true, force: true })
  return losses.length ? [...told, ...losses].join('\n') : ''
}

for (const [name, row] of Object.entries(ROWS).filter(([name]) => name.startsWith(wanted)))
  for (let n = 1; n <= HISTORIES; n++) {
    seed(n * 1_000_003)
    const lost = history(row)
    count([name], { histories: 1, 'lose a state': +!!lost })
    if (isLong && lost) console.log(`${name}, ${n}:\n${lost}`)
  }
showCounts()
