import type { Size } from '../../basic-types.ts'
import type { EventOf, Session } from '../connection.ts'

/** While it moves, a page may be shown in fewer dots than the screen has. */
const PARTS = [1, 0.75, 0.5]
const QUALITY = 80
/** Milliseconds from the page's drawing to the person's screen, from which on a stream is too much, or could be more. */
const SLOW = 120
const QUICK = 50
/** Slow pictures in a row before the stream gets coarser. */
const PATIENCE = 3
/** Milliseconds without a new picture after which a page rests. */
const REST = 250
const LONGEST_REST = 2000
/** The same for a page of which nothing was seen yet. */
const FIRST = 50
/** As many pictures as a blinking light or a typed letter makes. */
const BLINK = 2
/** From so many pictures under way on, the engine may keep the next one to itself. */
const CROWD = 2
/** A page that is just being made may have nothing to show yet. */
const TRIES = 5
const NO_ANSWER = 1500

export interface Cast {
  /** Listens to a page's session; nothing is shown yet. */
  attach(on: Session): void
  /** Said before the page is given new measures: a look that is under way shows the old ones. */
  outdate(): void
  /** Also to begin anew, as at another size; it is counted in dots. */
  start(on: Session, size: Size): Promise<void>
  stop(on: Session): Promise<void>
  /** Said once for each picture, in their order. */
  taken(): void
  /** The page is about to look different: it is looked at again even if the engine says nothing. */
  expect(): void
  /** What the person sees at this moment; null where that is less than the whole picture. */
  newest(): Buffer | null
}

/**
 * A page's moving pictures. The engine casts them quickly but coarsely, as for a film, and now and then keeps the last
 * one to itself; so whenever the page comes to rest, it is looked at once more, dot for dot.
 * @param shoot takes a picture dot for dot
 */
export function createCast(show: (picture: Buffer) => void, shoot: (on: Session) => Promise<Buffer>): Cast {
  let session: Session | null = null
  let size: Size = { width: 1, height: 1 }
  /** Grows with every start, stop and change of measures: what was asked for earlier is no longer wanted. */
  let turn = 0
  let part = 0
  let slow = 0
  let quick = 0
  let lastDrawn = 0
  /** Passed on and not yet taken: when the page drew them, and the engine's number for casts alone. */
  let underWay: { drawn: number; cast: number | null }[] = []
  let isCrowded = false
  /** Pictures since the page last rested. */
  let moves = 0
  /** The same picture again means that nothing moved. */
  let lastData = ''
  let heard = 0
  let newest: Buffer | null = null
  let timer: NodeJS.Timeout | undefined
  let rest = REST
  let restedAt = 0
  let isResting = false

  const cast = (on: Session) =>
    on.send('Page.startScreencast', {
      format: 'jpeg',
      quality: QUALITY,
      maxWidth: Math.ceil(size.width * PARTS[part]),
      maxHeight: Math.ceil(size.height * PARTS[part]),
    })

  /** The engine keeps to the old measures until it is told to stop. */
  async function recast(on: Session) {
    underWay = []
    slow = quick = 0
    lastData = ''
    on.tell('Page.stopScreencast')
    await cast(on)
  }

  function wait(ms: number, tries = 0) {
    clearTimeout(timer)
    timer = setTimeout(() => void look(tries).catch(() => {}), ms)
    timer.unref()
  }

  function pass(picture: Buffer, drawn: number, number: number | null) {
    underWay.push({ drawn, cast: number })
    newest = picture
    show(picture)
  }

  function came(on: Session, { data, sessionId, metadata }: EventOf<'Page.screencastFrame'>) {
    heard++
    if (!session || data === lastData) return on.tell('Page.screencastFrameAck', { sessionId })
    lastData = data
    if (isResting) {
      // What changes all the time, as a blinking light does, is not looked at closely each time.
      rest = moves <= BLINK && Date.now() - restedAt < LONGEST_REST ? Math.min(rest * 2, LONGEST_REST) : REST
      isResting = false
      moves = 0
    }
    moves++
    isCrowded ||= underWay.length >= CROWD
    pass(Buffer.from(data, 'base64'), (metadata.timestamp ?? Date.now() / 1000) * 1000, sessionId)
    wait(isCrowded || part > 0 ? REST : rest)
  }

  async function look(tries: number) {
    const on = session
    if (!on) return
    const mine = turn
    if (part > 0 && quick > PATIENCE) {
      part--
      await recast(on)
    }
    if (tries < TRIES) wait(NO_ANSWER * 2 ** tries, tries + 1)
    const before = lastData
    const count = heard
    const picture = await shoot(on)
    if (mine !== turn) return
    // The look alone makes the engine cast a picture: where none came, this cast is one that stays silent for ever.
    if (heard === count) await recast(on)
    // It moved meanwhile, and will be looked at when that is over.
    else if (lastData !== before) return
    else clearTimeout(timer)
    isCrowded = false
    if (isResting && newest?.equals(picture)) return
    isResting = true
    restedAt = Date.now()
    pass(picture, restedAt, null)
  }

  function end() {
    turn++
    clearTimeout(timer)
    underWay = []
    newest = null
    lastData = ''
    isCrowded = isResting = false
  }

  return {
    attach(on) {
      end()
      session = null
      on.on('Page.screencastFrame', frame => came(on, frame))
    },
    outdate() {
      turn++
      clearTimeout(timer)
    },
    async start(on, next) {
      end()
      size = next
      session = on
      rest = REST
      wait(REST)
      await recast(on)
    },
    async stop(on) {
      end()
      session = null
      await on.send('Page.stopScreencast')
    },
    taken() {
      const first = underWay.shift()
      if (!first || first.cast === null || !session) return
      session.tell('Page.screencastFrameAck', { sessionId: first.cast })
      const took = Date.now() - first.drawn
      // Pictures that come one by one are late at most; only a stream that piles up is too much.
      slow = took > SLOW && first.drawn - lastDrawn < took ? slow + 1 : 0
      quick = took < QUICK ? quick + 1 : 0
      lastDrawn = first.drawn
      if (slow < PATIENCE || part === PARTS.length - 1) return
      part++
      recast(session).catch(() => {})
    },
    expect: () => session && wait(newest ? REST : FIRST),
    newest: () => (part === 0 || isResting ? newest : null),
  }
}
