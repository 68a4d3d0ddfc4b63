// Common wishes about the lettering, read from plain words without the writer. What is to go is never added, and what was
// not understood is named.

import { QF_COVER_FONTS } from '../../cover-fonts.ts'
import { EXCHANGE, type Piece, piecesOf } from '../../plain-words.ts'
import { isMetal, METAL_GLOW, METAL_NAMES } from '../drawing/metals.ts'
import { LOOK_IDS, LOOK_TEXTS } from '../look-table.ts'
import { num } from '../numbers.ts'
import type { Composition, Op } from '../record.ts'
import { COLOURS } from '../tables.ts'

type Change = Record<string, unknown>

const EDGE = 'outline|outlines|edge|edges|border|borders'
const GLOW = 'glow|glows'

/** Each row in turn; a later one that sets the same key wins. `off`: what takes it away again. */
const CHANGES: [words: string, change: Change, off?: Change][] = [
  ['straight|flat|no curve', { warp: { kind: 'none', amt: 0 } }],
  ['curve|curved|arc|bent', { warp: { kind: 'arc', amt: 0.45 } }, { warp: { kind: 'none', amt: 0 } }],
  ['arch|arched', { warp: { kind: 'arch', amt: 0.45 } }, { warp: { kind: 'none', amt: 0 } }],
  ['glow|glows|glowing', { glow: 0.7 }, { glow: 0 }],
  [`${EDGE}|outlined`, { outline: { color: '#000000', w: 0.08 } }, { outline: 'none' }],
  ['worn|grungy|grunge|distressed|gritty|grain|texture|textured', { texture: 0.5 }, { texture: 0 }],
  ['clean|smooth', { texture: 0 }],
  ['3d|3-d|three d|extrude|block shadow', { extrude: { depth: 0.06 } }, { extrude: 0 }],
  ['bevel|bevels|embossed|carved|chiselled|chiseled', { bevel: 0.8 }, { bevel: 0 }],
  ['spaced|wider spacing|spread|spacing|space between|further apart', { tracking: '+60%' }, { tracking: '-50%' }],
  ['tighter|tight|closer', { tracking: '-50%' }, { tracking: '+60%' }],
  ['tilt|tilted|angle|angled|diagonal|slanted', { rotate: -8 }, { rotate: 0 }],
  ['banner|ribbon', { plate: 'banner' }, { plate: 'none' }],
  ['plaque|sign', { plate: 'plaque' }, { plate: 'none' }],
  ['shadow|shadows', { shadow: 0.8 }, { shadow: 0 }],
  ['capitals|caps|upper case|uppercase', { upper: true }, { upper: false }],
  ['lower case|lowercase|small letters', { upper: false }, { upper: true }],
]

/** Only ever taken away by name. */
const ONLY_OFF: [words: string, off: Change][] = [['plate|box|panel', { plate: 'none' }]]

const TARGETS: [words: string, target: string][] = [
  ['author\\w*|\\w*name', 'author'],
  ['subtitle', 'subtitle'],
  ['tagline', 'tagline'],
  ['series', 'series'],
  ['narrator', 'narrator'],
  ['everything|all (?:the )?(?:text|lettering|words|letters)|lettering|whole', 'all'],
  ['title|it', 'title'],
]

/** `alone`: what says it without "move" or "at the". */
const PLACES: [words: string, zone: 'top' | 'bottom' | 'middle', alone: string][] = [
  ['up|higher|top', 'top', 'higher'],
  ['down|lower(?! case)|bottom', 'bottom', 'lower(?! case)'],
  ['middle|centre|center', 'middle', '(?:centre|center) (?:it|the)'],
]

const BIG = 'big|bigger|large|larger|huge|massive|bold|bolder|tall|loud'
const SMALL = 'small|smaller|tiny|tinier|little|thin'

/** Words that ask for nothing by themselves. */
const EMPTY = new Set(
  (
    'a an the this that these my its please can could would will you i we want need like love make made let set put give use ' +
    'have be is are should with of on in at to for from by more much very a bit little so too also again now just soft softer ' +
    'nice some letters letter words word text lettering title titles author authors name s subtitle tagline series line it all ' +
    'everything whole hi ok thanks thank colour color colored coloured not no without remove less don t do ' +
    'd ll re m me prefer try rather think maybe perhaps would better look looks must should shall there if one nothing anything'
  ).split(' '),
)

const keysOf = <Key extends string>(table: Record<Key, unknown>) => Object.keys(table) as Key[]

/** The first typeface named; "cinzel decorative" names one typeface, not two. */
function familyIn(text: string) {
  const held = QF_COVER_FONTS.map(font => font.family.toLowerCase()).filter(name => text.includes(` ${name} `))
  const alone = held.find(name => {
    const rest = held
      .filter(other => other !== name && other.includes(name))
      .reduce((left, other) => left.replaceAll(` ${other} `, '  '), text)
    return rest.includes(` ${name} `)
  })
  return QF_COVER_FONTS.find(font => font.family.toLowerCase() === alone)?.family
}

const TINTS = [...keysOf(COLOURS), ...METAL_NAMES].join('|')
const THINGS = [...CHANGES.flatMap(([words, , off]) => (off ? [words] : [])), ...ONLY_OFF.map(([words]) => words)].join(
  '|',
)
const KNOWN = new Set(
  [
    THINGS,
    TINTS,
    BIG,
    SMALL,
    ...CHANGES,
    ...PLACES.flat(),
    'thinner fine thick thicker wide visible strong bright enough',
  ]
    .join(' ')
    .split(/[^a-z\d-]+/),
)

/** Words that speak of a wish for more, or for something new. */
const ASKING =
  /\b(?:add|bring|change|give|have|let|make|more|needs?|put|replace|set|should|show|stronger|swap|try|turn|use|want|with)\b/

/** "The outline bothers me" is about a thing that is there, and says what no rule knows: it asks for no outline. */
const isRemark = (text: string) =>
  /^(?:why|do (?:we|i) need)\b/.test(text) ||
  (!ASKING.test(text) &&
    new RegExp(`\\b(?:the|that|this|those|these) (?:${THINGS}|${TINTS})\\b`).test(text) &&
    text.split(' ').some(word => !EMPTY.has(word) && !KNOWN.has(word)))

/** "Don’t make it bigger" leaves it as it is, and so does "bigger, but not too big". */
const isLimit = ({ text, no }: Piece, isSized: boolean) =>
  (no === 'less' || no === 'gone') &&
  ((/\b(?:bigger|larger|bolder|smaller|tinier)\b/.test(text) && !/\b(?:too|less|so)\b/.test(text)) ||
    (isSized && /^not (?:too|so|that|as)\b/.test(text)))

const tint = (name: string) => (isMetal(name) ? METAL_GLOW[name] : COLOURS[name as keyof typeof COLOURS])

/** "White with a thin red outline": the red is the outline's. Answers it, and the words without it. */
function tinted(text: string, things: string): [colour: string | undefined, rest: string] {
  const before = new RegExp(`\\b(${TINTS})(?= (?:\\w+ )?(?:${things})\\b)`)
  const after = new RegExp(`(?<=\\b(?:${things}) (?:in |is |to |should be )?)(${TINTS})\\b`)
  const found = before.exec(text) ?? after.exec(text)
  return found ? [tint(found[1]!), text.replace(found[0], '')] : [undefined, text]
}

const holder = (text: string) => (words: string) => new RegExp(`\\b(?:${words})\\b`).test(text)

interface Found {
  layer?: number
  knobs?: Record<string, unknown>
  look?: string
  set: Change
}

/** What is to go: only things that the lettering can do without. */
function taken({ text, no }: Piece, target: string | undefined): Found {
  const holds = holder(text)
  const set: Change = {}
  for (const [words, , off] of CHANGES) if (off && holds(words)) Object.assign(set, off)
  for (const [words, off] of ONLY_OFF) if (holds(words)) Object.assign(set, off)
  // "The glow is too strong" leaves some of it.
  if (no === 'less' && set.glow === 0) set.glow = 0.3
  const isSize = no === 'less' || /\b(?:so|too|that|as)\b/.test(text)
  if (isSize && holds(BIG)) set.size = '-13%'
  else if (isSize && holds(SMALL)) set.size = '+15%'
  const isOwn = target && !['title', 'all'].includes(target)
  if (no === 'gone' && isOwn && !Object.keys(set).length) set.hidden = true
  return { set }
}

type Now = Pick<Composition, 'layer'> & Partial<Pick<Composition, 'knobs'>>

function moved(target: string, zone: 'top' | 'bottom' | 'middle', { knobs }: Now): Found {
  if (target === 'title' || target === 'all') return { knobs: { zone }, set: {} }
  const authorZone = knobs?.authorZone ?? (knobs?.zone === 'bottom' ? 'top' : 'bottom')
  if (target === 'author' && zone !== 'middle' && zone !== authorZone) return { knobs: { authorZone: zone }, set: {} }
  // It stands at that end already, or beside the title: a little further.
  return zone === 'middle' ? { set: {} } : { set: { dy: zone === 'top' ? -0.03 : 0.03 } }
}

function asked({ text: words }: Piece, target: string, comp: Now): Found {
  if (isRemark(words)) return { set: {} }
  const [edge, withoutEdge] = tinted(` ${words.replace(EXCHANGE, '')} `, EDGE)
  const [glow, text] = tinted(withoutEdge, GLOW)
  const holds = holder(text)
  const stands = (word: string) => text.includes(` ${word} `)
  const found: Found = { set: {} }
  const { set } = found
  const metal = METAL_NAMES.find(stands) ?? (holds('golden') ? 'gold' : holds('metallic') ? 'silver' : undefined)
  const colour = keysOf(COLOURS).find(stands)
  if (metal) set.metal = metal
  else if (colour) set.color = COLOURS[colour]

  const resize = (sizes: string, scale: number, size: string) => {
    if (!holds(sizes)) return
    if (target === 'all') found.layer = scale
    else set.size = size
  }
  resize('bigger|larger|enlarge|huge|bolder|big|large|massive', 1.12, '+15%')
  resize('smaller|shrink|tinier|small|tiny', 0.89, '-13%')
  for (const [sets, change] of CHANGES) if (holds(sets)) Object.assign(set, change)
  const width = holds('thin|thinner|fine') ? 0.03 : holds('thick|thicker|wide') ? 0.14 : undefined
  // One that is there keeps its colour.
  if (set.outline) set.outline = { ...(!(width && !edge) && { color: edge ?? '#000000' }), w: width ?? 0.08 }
  if (glow) set.glow = { color: glow, amt: 0.7 }
  if (holds('show|unhide') || /\bbring\b.*\bback\b/.test(text)) set.hidden = false
  const font = familyIn(text)
  if (font) set.font = font

  const zone = PLACES.find(([places, , alone]) =>
    new RegExp(`\\b(?:(?:move|put|place|at|on|in)\\b.*\\b(?:${places})|${alone})\\b`).test(text),
  )?.[1]
  if (zone) {
    const move = moved(target, zone, comp)
    found.knobs = move.knobs
    Object.assign(set, move.set)
  }
  found.look = LOOK_IDS.find(id => stands(id) || stands(LOOK_TEXTS[id].name.toLowerCase()))
  return found
}

/** Whether there is more to it than words of courtesy; in other scripts there is. */
const says = ({ text, said }: Piece) =>
  text.split(' ').some(word => word && !EMPTY.has(word)) || /[^\p{Script=Latin}\P{L}]/u.test(said)

const isFound = ({ layer, knobs, look, set }: Found) => !!(layer || knobs || look || Object.keys(set).length)

/** The changes that a wish asks for, and the pieces of it that say something else. */
export function readWish(wish: unknown, comp: Now): { ops: Op[]; missed: string[] } {
  const sets = new Map<string, Change>()
  const [layers, knobs, looks]: Op[][] = [[], [], []]
  const missed: string[] = []
  let target = 'title'
  for (const piece of piecesOf(String(wish ?? ''))) {
    const named = TARGETS.find(([words]) => holder(piece.text)(words))?.[1]
    target = named ?? target
    // New lettering has nothing yet that could stay.
    if (piece.no === 'kept' && comp.knobs) continue
    if (isLimit(piece, !!sets.get(target)?.size)) continue
    const isAsked = piece.perhaps ? holder(piece.text)(TINTS) : !piece.no || piece.no === 'kept'
    let found = isAsked ? asked(piece, target, comp) : taken(piece, named)
    if (piece.perhaps && !isFound(found)) found = asked(piece, target, comp)
    if (found.layer) layers!.push({ layer: { scale: num(comp.layer?.scale, 1) * found.layer } })
    if (found.knobs) knobs!.push({ knobs: found.knobs })
    if (found.look) looks!.push({ knobs: { look: found.look } })
    if (Object.keys(found.set).length) sets.set(target, { ...sets.get(target), ...found.set })
    // "Not gold but silver" says all with the silver.
    const isOldColour = piece.no === 'gone' || piece.no === 'less' ? holder(piece.text)(TINTS) : false
    if (!isFound(found) && !isOldColour && says(piece)) missed.push(piece.said)
  }
  return {
    ops: [...layers!, ...knobs!, ...looks!, ...[...sets].map(([to, set]) => ({ to, set }))],
    missed,
  }
}

/** Empty when nothing is understood. */
export const wishOps = (wish: unknown, comp: Now): Op[] => readWish(wish, comp).ops
