/*
 * Carries messages between this world and the main process as JSON text with their byte arrays set
 * apart. Outgoing arrays travel as Base64 or, when long, as downloads; incoming long ones are
 * first laid into file fields. For those the main process must call `field`, then `read`, and let
 * it finish before `take` names the file. `fields` and `files` share the number, as text, for
 * their key.
 */
import { BINDING, type FromWorld, LONG, type Parcel, RECEIVER, type ToWorld } from './messages.ts'
import { depthOfKeys } from './paste.ts'
import { pack, unpack } from './wire.ts'

// The page's end of the pipe.

declare global {
  interface Uint8Array {
    toBase64?(): string
  }
  interface Uint8ArrayConstructor {
    fromBase64?(text: string): Uint8Array<ArrayBuffer>
  }
}

/**
 * Each byte becomes an argument of `String.fromCharCode`, and engines limit how many a call may
 * have. 70,000 bytes go in three pieces: 32,768, 32,768 and 4,464.
 */
const CHUNK = 0x8000

function toBase64(bytes: Uint8Array) {
  if (bytes.toBase64) return bytes.toBase64()
  let text = ''
  for (let at = 0; at < bytes.length; at += CHUNK) text += String.fromCharCode(...bytes.subarray(at, at + CHUNK))
  return btoa(text)
}

function fromBase64(text: string) {
  if (Uint8Array.fromBase64) return Uint8Array.fromBase64(text)
  const raw = atob(text)
  const bytes = new Uint8Array(raw.length)
  // `atob` yields one character per byte, with codes from 0 to 255.
  for (let at = 0; at < raw.length; at++) bytes[at] = raw.charCodeAt(at)
  return bytes
}

/** What the main process calls in this world. */
export interface Receiver {
  take(parcel: string): void
  /** A field that the main process lays a file into; `read` takes it out again. */
  field(number: number): HTMLInputElement
  read(number: number): Promise<void>
  /** The main process has what was handed out at an address. */
  taken(address: string): void
  depthOfKeys(): number
}

export function openTransport(carrier: string, onMessage: (message: ToWorld) => void) {
  const globals = globalThis as unknown as Record<string, unknown>
  const out = globals[BINDING] as (text: string) => void
  const fields = new Map<string, HTMLInputElement>()
  const files = new Map<string, Uint8Array<ArrayBuffer>>()

  function handOut(bytes: Uint8Array) {
    const link = document.createElement('a')
    link.href = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>]))
    // Downloads under this name are the ones that carry byte arrays. The blob stays in memory
    // until `taken` revokes its address.
    link.download = carrier
    link.click()
    return { file: link.href }
  }

  const receiver: Receiver = {
    take(text) {
      const [json, list] = JSON.parse(text) as Parcel
      const bytes = list.map(entry => {
        if (typeof entry === 'string') return fromBase64(entry)
        const whole = files.get(entry.file)!
        // Taken out on use, so the bytes aren't kept here and a second parcel can't name the same
        // file.
        files.delete(entry.file)
        return whole
      })
      onMessage(unpack({ json, bytes }) as ToWorld)
    },
    field(number) {
      const field = document.createElement('input')
      field.type = 'file'
      fields.set(String(number), field)
      // Not attached to the document, so the page doesn't come across it; `fields` keeps it alive
      // until `read`.
      return field
    },
    async read(number) {
      const key = String(number)
      const file = fields.get(key)!.files![0]
      fields.delete(key)
      files.set(key, new Uint8Array(await file.arrayBuffer()))
    },
    taken: address => URL.revokeObjectURL(address),
    depthOfKeys,
  }
  globals[RECEIVER] = receiver

  return (message: FromWorld) => {
    const { json, bytes } = pack(message)
    // `map` keeps the order in which `pack` lists the arrays. Exactly 524,288 bytes still go as
    // Base64; one more makes a file.
    const parcel: Parcel = [json, bytes.map(entry => (entry.length > LONG ? handOut(entry) : toBase64(entry)))]
    out(JSON.stringify(parcel))
  }
}
