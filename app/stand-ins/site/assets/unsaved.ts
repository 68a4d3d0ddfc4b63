// What was typed and the site has not taken yet. Each text waits here, always as it was typed last, until the site has
// answered: so it may be sent twice or arrive late, and the site knows by the page and its number what is older.

import { call, type Json, outlive, sentenceOf } from './calls.ts'

const SAVE_AFTER = 700
const TRY_AGAIN_AFTER = 5_000
/** One that is never answered must not hold back the next for good. */
const LONGEST_SAVE = 30_000

type Request = [endpoint: string, fields: Json]

/** Sends what a page left there. Until all of it has arrived it stays, for the next page or the text's own. */
export async function saveLeft(left: string) {
  const texts: [string, Request][] = JSON.parse(sessionStorage.getItem(left) ?? '[]')
  try {
    await Promise.all(texts.map(([, request]) => call(...request)))
    sessionStorage.removeItem(left)
  } catch {
    setTimeout(saveLeft, TRY_AGAIN_AFTER, left)
  }
}

/**
 * `tell` is given a word on how it stands. Under `left` the tab keeps what the page could not be sure of when it went: the
 * next one shows it and sends it again, still as that page's.
 */
export function unsavedTexts(left: string, tell: (words: string) => void) {
  const page = crypto.randomUUID()
  let typed = 0
  const texts = new Map<string, Request>(JSON.parse(sessionStorage.getItem(left) ?? '[]'))
  sessionStorage.removeItem(left)
  /** For each text, the pages whose last words this one takes over, with the number of these: they may still be on their way. */
  const before = new Map(
    [...texts].map(([name, [, of]]) => [name, { ...(of.before as Json), [String(of.page)]: of.typed }]),
  )
  let timer = 0
  /** One save follows the other. */
  let saving = Promise.resolve(true)

  function saveIn(ms: number) {
    clearTimeout(timer)
    timer = window.setTimeout(() => void save(), ms)
  }

  if (texts.size) saveIn(SAVE_AFTER)

  /** `isGoing`: it has to arrive without the page. */
  async function send(isGoing = false) {
    const sent = [...texts]
    const requests = sent.map(([, request]) => request)
    const how = { keepalive: isGoing && outlive(requests), signal: AbortSignal.timeout(LONGEST_SAVE) }
    const answers = await Promise.allSettled(
      sent.map(async ([name, request]) => {
        await call(...request, how)
        if (texts.get(name) === request) texts.delete(name)
      }),
    )
    const failed = answers.find(answer => answer.status === 'rejected')
    if (sent.length && !texts.size) tell('Saved')
    else if (failed) {
      saveIn(TRY_AGAIN_AFTER)
      tell(`Not saved: ${sentenceOf(failed.reason)}`)
    }
    return !failed
  }

  /** False when the site did not take all of it. */
  function save() {
    clearTimeout(timer)
    saving = saving.then(() => send())
    return saving
  }

  // It waits for no other. The suite says the same to a page that stays.
  window.addEventListener('pagehide', ({ isTrusted }) => {
    void send(isTrusted)
    if (isTrusted && texts.size) sessionStorage.setItem(left, JSON.stringify([...texts]))
  })

  return {
    save,
    has: (name: string) => texts.has(name),
    any: () => texts.size > 0,
    /** What the site will be told of it. */
    get: (name: string): Json | undefined => texts.get(name)?.[1],
    /** `fields` hold the whole text. */
    add(name: string, endpoint: string, fields: Json) {
      texts.set(name, [endpoint, { ...fields, page, before: before.get(name), typed: ++typed }])
      tell('Saving…')
      saveIn(SAVE_AFTER)
    },
  }
}
