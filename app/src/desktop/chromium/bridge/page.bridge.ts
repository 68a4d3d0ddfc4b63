import { awaitHello, createMembrane } from './membrane.ts'

// Runs beside the page's own scripts, before them: puts what the bridge exposes on the page's global, and hands the
// page's clipboard and its requests for the suite's own schemes to the other side.

interface Host {
  schemes: string[]
  fetch: (
    address: string,
    method: string,
    headers: Record<string, string>,
  ) => Promise<{ status: number; headers: Record<string, string>; body: Uint8Array<ArrayBuffer> | null }>
  copied: (text: string, html: string) => void
}

const nativeFetch = window.fetch.bind(window)
const { defineProperty, freeze } = Object

function frozen(value: unknown): unknown {
  if (value === null || (typeof value !== 'object' && typeof value !== 'function')) return value
  if (ArrayBuffer.isView(value)) return value
  for (const entry of Object.values(value)) frozen(entry)
  return freeze(value)
}

function addSchemes({ schemes, fetch }: Host) {
  if (!schemes.length) return
  window.fetch = async (input, init) => {
    const address = input instanceof Request ? input.url : String(input)
    if (!schemes.some(scheme => address.startsWith(`${scheme}:`))) return nativeFetch(input, init)
    const asked = input instanceof Request ? input : { method: 'GET', headers: undefined }
    const headers = Object.fromEntries(new Headers(init?.headers ?? asked.headers))
    try {
      const answer = await fetch(address, init?.method ?? asked.method, headers)
      const empty = answer.status === 204 || answer.status === 304
      return new Response(empty ? null : answer.body, { status: answer.status, headers: answer.headers })
    } catch {
      throw new TypeError('Failed to fetch')
    }
  }
}

function watchClipboard({ copied }: Host) {
  const { clipboard } = navigator
  if (!clipboard) return
  const prototype = Object.getPrototypeOf(clipboard) as Clipboard
  const { writeText, write } = prototype
  prototype.writeText = async function (text) {
    await writeText.call(this, text)
    copied(String(text), '')
  }
  prototype.write = async function (items) {
    await write.call(this, items)
    const text = async (type: string) => {
      const item = items.find(entry => entry.types.includes(type))
      return item ? (await item.getType(type)).text() : ''
    }
    copied(await text('text/plain'), await text('text/html'))
  }
}

// These open windows that nobody sees. Without them, pages use a file field or a download, which the suite shows.
for (const name of ['showOpenFilePicker', 'showSaveFilePicker', 'showDirectoryPicker'])
  Reflect.deleteProperty(window, name)

awaitHello(node =>
  createMembrane(
    node,
    'page',
    (name, members) => {
      if (name === '') {
        const host = members as Host
        addSchemes(host)
        watchClipboard(host)
        return
      }
      defineProperty(window, name, { value: frozen(members), enumerable: true })
    },
    error => reportError(error),
  ),
)
