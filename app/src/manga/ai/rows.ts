// Manga in AI set-up: its line, and its three ways to run the AI.

import { refusal } from '../../common/result.ts'
import { comingModel } from '../../main/ai/job-view.ts'
import { words } from '../../main/ai/older-names.ts'
import type { AiAnswer, Company, OwnKeyOption, PlanOption, Way, WorkspaceAi } from '../../main/ai/types.ts'
import type { Context } from '../../main/context.ts'
import type { KeyStatus, MangaRoute } from '../host/channels.ts'
import type { AccountKeys } from './keys/account-keys.ts'
import { labelOf, PROVIDERS, type Provider, ROLES } from './keys/providers.ts'
import settings from './keys/settings.json'
import type { MangaLocal } from './local/local.ts'

const HOSTED = 'Quillane Forge AI'
const NOT_READY = { ready: false, title: '', detail: '', short: '', busy: false }
const KEY_PAGES = new Map(Object.entries(settings.keyPages))

function hintOf({ text, image }: Provider) {
  if (text && image) return 'Writes the script and draws the pictures.'
  return image
    ? 'Draws the pictures. The script needs a second key, from a company that writes.'
    : 'Writes the script. The pictures need a second key, from a company that draws.'
}

const COMPANIES = [...PROVIDERS].map(
  ([id, company]): Company => ({
    id,
    name: company.label,
    hint: hintOf(company),
    url: '',
    prefix: '',
    ...KEY_PAGES.get(id),
  }),
)

function keyView({ keys, choice: { image, text } }: KeyStatus) {
  if (!keys.length) return { ready: false, name: '', saved: null }
  const name = keys.map(({ label }) => label).join(' + ')
  const jobs = [image && `Pictures: ${labelOf(image.provider)}`, text && `Writing: ${labelOf(text.provider)}`]
  const chosen = jobs.filter(Boolean).join(' · ')
  const note = [
    chosen && `${chosen}.`,
    'Kept in this computer’s keychain and used only for your own work.',
    !image && 'Add a key from a company that draws (OpenAI, Google, xAI and others) for the pictures.',
    image && !text && 'Add a key from a company that writes for the script.',
  ]
  const { provider } = image ?? text ?? keys[0]
  return { ready: chosen !== '', name, saved: { provider, name, note: note.filter(Boolean).join(' ') } }
}

const ownKeyCard = (saved: OwnKeyOption['saved']): OwnKeyOption => ({
  id: 'own_key',
  icon: 'key-round',
  title: 'Your own API key',
  text: 'Use a key from OpenAI, Google, xAI and others. You pay them directly for what you use.',
  providers: COMPANIES,
  saved,
  why: '',
})

const hostedCard = (signedIn: boolean): PlanOption => ({
  id: 'plan',
  icon: 'sparkles',
  title: HOSTED,
  tag: 'Nothing to set up',
  text: 'Pictures and writing are ready at once, on any computer.',
  recommended: signedIn,
  active: signedIn,
  foot: '',
})

interface Parts {
  local: MangaLocal
  keys: AccountKeys
  getRoute(): MangaRoute
  /** The page is told. */
  setRoute(route: MangaRoute): void
  /** Has the Local AI's news heard. */
  join(): void
  broadcast(): void
}

export function mangaRows(ctx: Context, { local, keys, getRoute, setRoute, join, broadcast }: Parts): WorkspaceAi {
  const isSignedIn = () => !!ctx.account?.token.get()
  const savedKeys = () => keyView(keys.mine().status())

  /** What each way needs before it can be chosen. */
  const NEEDS = new Map<Way, [has: () => boolean, otherwise: string]>([
    ['local', [local.ready, 'Download an art model first.']],
    ['own_key', [() => savedKeys().ready, 'Add your key first.']],
    ['plan', [isSignedIn, 'Sign in first.']],
  ])

  return {
    overview() {
      const route = getRoute()
      if (route === 'plan') return { ...NOT_READY, ready: true, title: HOSTED, short: HOSTED }
      if (route === 'own_key') {
        const { ready, name } = savedKeys()
        return ready ? { ready, title: 'Your own key', detail: name, short: name, busy: false } : NOT_READY
      }
      // Just after the start there is no Local AI yet, and installed models would count as missing.
      if (route === 'local') join()
      const { art, writer, downloading } = local.summary()
      if (!route || !art)
        return { ...NOT_READY, title: downloading ? 'Downloading a model…' : '', ...comingModel(ctx.localAi, 'art') }
      const detail = writer ? `${art.name} · ${writer.name}` : art.name
      const line = { ready: true, title: 'On this computer', detail, short: art.name, busy: local.busy() }
      return writer ? line : { ...line, noWriter: true, ...comingModel(ctx.localAi, 'text') }
    },

    async options() {
      join()
      const { option, machine } = await local.option(isSignedIn())
      const route = getRoute()
      const { ready: hasKey, saved } = savedKeys()
      const ready = { local: local.ready(), own_key: hasKey, plan: true, '': false }[route]
      const chosen = ready ? route : ''
      if (chosen !== 'local') for (const row of [...option.models, ...(option.extra ?? [])]) row.active = false
      const options = [option, ownKeyCard(saved), hostedCard(isSignedIn())]
      return { ws: 'manga', ready, chosen, open: route, machine, options }
    },

    async model(action, id) {
      join()
      const answer = await local.model(action, id)
      if (answer.ok && action === 'use' && local.ready()) setRoute('local')
      broadcast()
      return answer
    },

    choose(way): AiAnswer {
      if (way === 'local') join()
      const [has, otherwise] = NEEDS.get(way) ?? [() => false, 'Unknown choice.']
      if (!has()) return refusal(otherwise)
      setRoute(way)
      return { ok: true }
    },

    async key({ provider, key }) {
      if (!provider.trim() || !key.trim()) return refusal('Choose the company and paste your key.')
      if (!PROVIDERS.has(provider)) return refusal('That company is not on the list.')
      const owner = keys.ownerTag()
      const tested = await keys.mine().test(provider, key)
      if (!tested.ok)
        return refusal(words(tested.error) || 'That key didn’t work. Check it and try again.', tested.code)
      // The company may take seconds: whoever has signed in since must not get this key.
      const isSamePerson = owner === null ? isSignedIn() : owner === keys.ownerTag()
      const saved = isSamePerson ? keys.mine().set(provider, key) : refusal('')
      if (!saved.ok) return refusal(words(saved.error) || 'The key couldn’t be saved. Try again.')
      // A key that would pay for nothing, because others do it all already, is given to take their place.
      const { choice } = keys.mine().status()
      if (!ROLES.some(job => choice[job]?.provider === provider)) {
        const jobs = ROLES.filter(job => PROVIDERS.get(provider)?.[job])
        keys.mine().choose(Object.fromEntries(jobs.map(job => [job, { provider }])))
      }
      setRoute('own_key')
      ctx.ai.changed()
      return { ok: true }
    },
  }
}
