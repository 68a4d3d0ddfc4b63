// Answers of `ai.options`, made up piece by piece.

import type { AiOption, AiOptions, LocalOption, ModelRow, OwnKeyOption, PlanOption } from '../../../main/ai/types.ts'

export const model = (name: string, more: Partial<ModelRow> = {}): ModelRow => ({
  id: name.toLowerCase(),
  name,
  size: '2.6 GB',
  note: '',
  state: 'none',
  pct: 0,
  text: '',
  error: '',
  active: false,
  recommended: false,
  fits: true,
  ...more,
})

export const local = (models: ModelRow[], more: Partial<LocalOption> = {}): LocalOption => ({
  id: 'local',
  icon: 'cpu',
  title: 'On this computer',
  tag: 'Free · Private',
  text: 'Download a model once and draw as many pages as you like.',
  available: true,
  why: '',
  models,
  shown: 1,
  advice: null,
  guide: '',
  foot: '',
  ...more,
})

export const ownKey = (more: Partial<OwnKeyOption> = {}): OwnKeyOption => ({
  id: 'own_key',
  icon: 'key-round',
  title: 'Your own API key',
  text: 'You pay them directly.',
  providers: [
    { id: 'one', name: 'One', url: 'https://one.example/keys', hint: 'Cheap.', prefix: 'sk-' },
    { id: 'two', name: 'Two', url: '', hint: '', prefix: '' },
  ],
  saved: null,
  why: '',
  ...more,
})

export const plan = (more: Partial<PlanOption> = {}): PlanOption => ({
  id: 'plan',
  icon: 'sparkles',
  title: 'Quillane Forge AI',
  text: 'Ready at once.',
  active: false,
  foot: '',
  ...more,
})

export const offer = (options: AiOption[], more: Partial<AiOptions> = {}): AiOptions => ({
  ws: 'write',
  ready: false,
  chosen: '',
  machine: 'This computer: 16 GB memory',
  options,
  ...more,
})
