import { BINDING, type FromWorld, LONG, type Parcel, RECEIVER, type ToWorld } from '../bridge/messages.ts'
import type { Receiver } from '../bridge/transport.ts'
import { pack, unpack } from '../bridge/wire.ts'
import type { EventOf, Session } from '../connection.ts'
import type { Carrier } from './carrier.ts'

/** One document's own world, as the main process talks to it. */
export interface Link {
  /**
   * In the order of the calls; settles once it arrived, and when the document is gone. Throws at once on data that
   * can't cross.
   */
  send(message: ToWorld): Promise<void>
  /** How many frames lie around it when the keys are in it or below it, else -1. */
  depthOfKeys(): Promise<number>
  /**
   * Runs a script in its world and answers its value; undefined when the document is gone.
   * @param isPressed it does what a person pressed: the page may then open windows, copy and the like
   */
  run(script: string, isPressed?: boolean): Promise<unknown>
}

const toBase64 = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')

function openLink(session: Session, context: number, carrier: Carrier): Link {
  let last = 0
  let queue: Promise<void> | null = null

  const call = (member: keyof Receiver, argument: string | number, userGesture = false) =>
    session.send('Runtime.callFunctionOn', {
      executionContextId: context,
      functionDeclaration: `function (argument) { return ${RECEIVER}.${member}(argument) }`,
      arguments: [{ value: argument }],
      awaitPromise: member === 'read',
      userGesture,
      silent: true,
    })

  async function sendFile(bytes: Uint8Array) {
    const number = ++last
    const { file, done } = await carrier.lay(bytes)
    try {
      const { result } = await call('field', number)
      await session.send('DOM.setFileInputFiles', { objectId: result.objectId, files: [file] })
      await call('read', number)
    } finally {
      done()
    }
    return { file: String(number) }
  }

  return {
    depthOfKeys: () =>
      call('depthOfKeys', 0).then(
        ({ result }) => (typeof result.value === 'number' ? result.value : -1),
        () => -1,
      ),
    run: (expression, isPressed = false) =>
      session
        .send('Runtime.evaluate', {
          expression,
          contextId: context,
          returnByValue: true,
          userGesture: isPressed,
          silent: true,
        })
        .then(
          ({ result }) => result.value,
          () => undefined,
        ),
    send(message) {
      // A paste is the person's own doing.
      const deliver = (parcel: Parcel) => call('take', JSON.stringify(parcel), message.kind === 'paste').then(() => {})
      const { json, bytes } = pack(message)
      if (!queue && bytes.every(entry => entry.length <= LONG))
        return deliver([json, bytes.map(toBase64)]).catch(() => {})
      const mine: Promise<void> = (queue ?? Promise.resolve())
        .then(async () => {
          const list: Parcel[1] = []
          for (const entry of bytes) list.push(entry.length > LONG ? await sendFile(entry) : toBase64(entry))
          await deliver([json, list])
        })
        .catch(() => {})
        .then(() => {
          if (queue === mine) queue = null
        })
      queue = mine
      return mine
    },
  }
}

/** Reads what the worlds of one session say, in their order. Answers a function that gives the way back to each. */
export function linkWorlds(
  session: Session,
  carrier: Carrier,
  onMessage: (message: FromWorld, link: Link) => void,
  onError: (error: unknown) => void,
) {
  const links = new Map<number, { link: Link; queue: Promise<void> | null }>()

  function receive({ name, payload, executionContextId }: EventOf<'Runtime.bindingCalled'>) {
    if (name !== BINDING) return
    const known = links.get(executionContextId)
    const entry = known ?? { link: openLink(session, executionContextId, carrier), queue: null }
    if (!known) links.set(executionContextId, entry)

    const [json, list] = JSON.parse(payload) as Parcel
    const pass = (bytes: Uint8Array[]) => onMessage(unpack({ json, bytes }) as FromWorld, entry.link)
    const inline = (text: string) => new Uint8Array(Buffer.from(text, 'base64'))
    if (!entry.queue && list.every(part => typeof part === 'string')) return pass(list.map(inline))

    const bytes = Promise.all(
      list.map(async part => {
        if (typeof part === 'string') return inline(part)
        const whole = await carrier.take(part.file)
        session.tell('Runtime.callFunctionOn', {
          executionContextId,
          functionDeclaration: `function (address) { ${RECEIVER}.taken(address) }`,
          arguments: [{ value: part.file }],
          silent: true,
        })
        return whole
      }),
    )
    const mine: Promise<void> = (entry.queue ?? Promise.resolve())
      .then(async () => pass(await bytes))
      .catch(onError)
      .then(() => {
        if (entry.queue === mine) entry.queue = null
      })
    entry.queue = mine
  }

  session.on('Runtime.bindingCalled', event => {
    try {
      receive(event)
    } catch (error) {
      onError(error)
    }
  })
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => links.delete(executionContextId))
  session.on('Runtime.executionContextsCleared', () => links.clear())
  return () => [...links.values()].map(({ link }) => link)
}
