// Write's line in the overview, and its three ways as AI set-up shows them.

import { inTime } from '../../common/time.ts'
import type { LocalAi, ModelView } from '../../local-ai/service/types.ts'
import type { Context } from '../context.ts'
import type { AccountAiCache } from './account-ai.ts'
import { comingModel } from './job-view.ts'
import { words } from './older-names.ts'
import type { AccountAi, Advice, AiLine, AiOptions, Company, LocalOption, OwnKeyOption, PlanOption } from './types.ts'
import { writeWay } from './ways.ts'
import { writeReady } from './write-route.ts'
import { writerRows } from './writer-rows.ts'

const HOSTED = 'Quillane Forge AI'
const SILENT_MS = 1500

const readyLine = (title: string, detail: string, short = detail) => ({ ready: true, title, detail, short })

function comingWriter(localAi: LocalAi | null): Partial<AiLine> {
  const coming = comingModel(localAi, 'text')
  return coming ? { title: `Downloading ${coming.name}…`, ...coming } : {}
}

function adviceFor(message: string): Advice {
  const said = words(message)
  const other = ' Your own key or Quillane Forge AI write at full speed on any computer, if you would rather not wait.'
  const text = /own (AI )?key|Quillane Forge AI/i.test(said) ? said : said + other
  return { tone: 'warn', title: 'This computer is slow at writing', text }
}

interface Standing {
  /** Write really writes on this computer. */
  inUse: boolean
  /** The hosted AI answers, and is then the suggestion. */
  hosted: boolean
  /** The older app whose models folder this is. */
  sharedWith: string
}

export function localOption(view: ModelView, { inUse, hosted, sharedWith }: Standing): LocalOption {
  const { verdict } = view
  const message = verdict.level === 'ok' ? '' : verdict.message
  const available = view.supported && verdict.level !== 'cannot'
  // While Write runs another way every installed writer offers "Use this one", which also moves Write here.
  const models = (available ? writerRows(view) : []).map(row => ({ ...row, active: row.active && inUse }))
  return {
    id: 'local',
    icon: 'cpu',
    title: 'On this computer',
    tag: 'Free · Private',
    text: 'Download a writing model once and use it as much as you like. No AI company is sent what you write.',
    recommended: !hosted && verdict.level === 'ok' && models.some(row => row.recommended),
    available,
    why: available ? '' : words(message) || 'This computer can’t run a writing model.',
    models,
    shown: 1,
    advice: available && verdict.level === 'weak' ? adviceFor(message) : null,
    guide: available
      ? 'The one in green suits this computer best. Each says what it does well and what to keep in mind.'
      : '',
    foot: sharedWith && `Models already downloaded by ${sharedWith} on this computer are used here too.`,
  }
}

const planOption = (hosted: boolean): PlanOption => ({
  id: 'plan',
  icon: 'sparkles',
  title: HOSTED,
  tag: 'Nothing to set up',
  text: 'The best writing models, ready at once on any computer.',
  recommended: hosted,
  active: hosted,
  foot: '',
})

export function writeRecords(ctx: Context, cache: AccountAiCache) {
  const wayIn = (status: AccountAi | null) => status?.way ?? writeWay(ctx)

  function keyOption(status: AccountAi | null, providers: Company[]): OwnKeyOption {
    const provider = status?.ownKey?.provider
    const note = 'Your key is kept with your account and used only for your own writing.'
    const whyNone = ctx.account?.token.get()
      ? 'The list of AI companies couldn’t be loaded. Check your connection, then try again.'
      : 'Sign in to add a key.'
    return {
      id: 'own_key',
      icon: 'key-round',
      title: 'Your own API key',
      text: 'Use a key from OpenAI, Anthropic, Google and others. You pay them directly for what you use.',
      providers,
      saved: provider === undefined ? null : { provider, name: cache.companyName(provider), note },
      why: providers.length ? '' : whyNone,
    }
  }

  /** After a moment's silence what was last known: what the site says later is told as a change. */
  function statusSoon() {
    const asked = cache.status()
    return inTime(asked, SILENT_MS, () => {
      asked.then(status => status && ctx.ai.changed())
      return cache.lastKnown()
    })
  }

  return {
    /** The sidebar asks while the suite starts: the Local AI is made only when the answer depends on it. */
    async overview(): Promise<Partial<AiLine>> {
      const status = await statusSoon()
      // The site can't say otherwise: what was chosen stands.
      const isAway = !status && cache.isAway()
      // For the name of a saved key's company.
      if (status && !cache.hasCompanies()) await cache.companies()
      const way = wayIn(status)
      if (way === 'local') ctx.getLocalAi()
      if (!writeReady(ctx, status, way) && !(isAway && (way === 'plan' || way === 'own_key')))
        return comingWriter(ctx.localAi)
      if (way === 'plan') return readyLine(HOSTED, 'Online, with your account', HOSTED)
      if (way === 'own_key') return readyLine('Your own key', cache.companyName(status?.ownKey?.provider ?? ''))
      const serving = ctx.relay?.current
      const line = readyLine('On this computer', ctx.localAi?.activeSummary()?.label ?? '')
      return { ...line, busy: !!serving, busyWith: serving?.jobType ?? '' }
    },

    async options(): Promise<AiOptions> {
      const localAi = ctx.getLocalAi()
      const [status] = await Promise.all([cache.status(), localAi.info(false).catch(() => {})])
      const companies = await cache.companies()
      // Only now: a download goes on while the site is asked.
      const view = localAi.view()
      const way = wayIn(status)
      const ready = writeReady(ctx, status, way)
      const standing = { inUse: ready && way === 'local', hosted: !!status, sharedWith: localAi.store.sharedWith }
      return {
        ws: 'write',
        ready,
        chosen: ready ? way : '',
        open: way,
        machine: view.computer.summary && `This computer: ${view.computer.summary}`,
        options: [localOption(view, standing), keyOption(status, companies), planOption(!!status)],
      }
    },
  }
}
