// The preview's AI set-up: three models that are "installed" at a press.

import type { AiLine, AiOption, AiOverview, Company, ModelRow } from '../ai/types.ts'

const NOT_READY: AiLine = { ready: false, title: '', detail: '', short: '', busy: false }

const MODELS = [
  { id: 'sample-small', name: 'Wren 4B', size: '2.6 GB', note: 'Quick, and good at short chapters.', fits: true },
  { id: 'sample-middle', name: 'Heron 9B', size: '5.8 GB', note: 'Richer language, a little slower.', fits: true },
  { id: 'sample-large', name: 'Albatross 70B', size: '42 GB', note: 'Too large for this computer.', fits: false },
]

const PROVIDERS: Company[] = [
  {
    id: 'openai',
    name: 'OpenAI',
    url: 'https://platform.openai.com/api-keys',
    prefix: 'sk-',
    hint: 'About 1 to 3 dollars for a whole book.',
  },
  {
    id: 'anthropic',
    name: 'Anthropic',
    url: 'https://console.anthropic.com/settings/keys',
    prefix: 'sk-ant-',
    hint: '',
  },
]

export function sampleAi() {
  const installed = new Set<unknown>()
  const models = (ready: boolean) =>
    MODELS.map(
      (model, at): ModelRow => ({
        ...model,
        state: ready && at === 0 ? 'installed' : 'none',
        pct: 0,
        text: '',
        error: '',
        active: at === 0,
        recommended: at === 0,
      }),
    )
  const options = (ready: boolean): AiOption[] => [
    {
      id: 'local',
      icon: 'cpu',
      title: 'On this computer',
      tag: 'Free · Private',
      recommended: true,
      text: 'Download a model once and use it as much as you like.',
      available: true,
      why: '',
      shown: 1,
      models: models(ready),
      advice: null,
      guide: '',
      foot: '',
    },
    {
      id: 'own_key',
      icon: 'key-round',
      title: 'Your own API key',
      text: 'Use a key from a company you have an account with. You pay them directly.',
      providers: PROVIDERS,
      saved: null,
      why: '',
    },
    {
      id: 'plan',
      icon: 'sparkles',
      title: 'Quillane Forge AI',
      tag: 'Nothing to set up',
      text: 'Ready at once, on any computer.',
      active: true,
      foot: '',
    },
  ]
  const { name } = MODELS[0]
  return {
    'ai.overview': (): AiOverview => ({
      write: installed.has('write')
        ? { ready: true, title: 'On this computer', detail: name, short: name, busy: false }
        : NOT_READY,
      manga: NOT_READY,
      audio: NOT_READY,
    }),
    'ai.options': (ws: unknown) => {
      const ready = installed.has(ws)
      return {
        ws,
        ready,
        chosen: ready ? 'local' : '',
        machine: 'This computer: a graphics card with 12 GB and 32 GB of memory',
        options: options(ready),
      }
    },
    'ai.model': (ws: unknown, action: unknown) => {
      if (action === 'download' || action === 'use') installed.add(ws)
      if (action === 'remove') installed.delete(ws)
      return { ok: true }
    },
    'ai.choose': () => ({ ok: true }),
    'ai.key': () => ({ ok: false, error: 'That key was refused by OpenAI. Check it and try again.' }),
  }
}
