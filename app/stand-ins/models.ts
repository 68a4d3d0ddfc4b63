// The stand-in models: files that hold a script for the stand-in engines (see `engines/`) in place of weights.

import { createHash } from 'node:crypto'
import extraWriters from '../src/local-ai/catalog/data/extra-writers.json'
import builtIn from '../src/local-ai/catalog/data/models.json'
import settings from '../src/local-ai/settings.json'

/** Small enough for any computer that Local AI runs on, with no graphics card. */
const SMALL = { memoryGB: 1, recommendedGB: 1, speed: 'fast', license: 'MIT', version: 1 }
const PAINTS = { ...SMALL, kind: 'art', family: 'Stand-in', defaults: { steps: 4, megapixels: 0.5 } } as const

export const WRITER = {
  ...SMALL,
  id: 'stand-in-writer',
  kind: 'text',
  name: 'Stand-in writer',
  tagline: 'No real AI: ready-made answers in the right form.',
  uses: ['Chapters', 'Scripts', 'Dialogue', 'Translation'],
  content: 'censored',
  rank: 1,
  components: { text_model: 'llm/stand-in-writer.gguf' },
} as const

export const SECOND_WRITER = {
  ...WRITER,
  id: 'stand-in-writer-adults',
  name: 'Stand-in writer for adults',
  content: 'uncensored',
  rank: 2,
  components: { text_model: 'llm/stand-in-writer-adults.gguf' },
} as const

export const PAINTER = {
  ...PAINTS,
  id: 'stand-in-painter',
  name: 'Stand-in painter',
  tagline: 'No real AI: it paints hills, whatever it is asked for.',
  styles: ['Manga', 'Comic', 'Webtoon'],
  rank: 1,
  components: { diffusion_model: 'diffusion_models/stand-in-painter.gguf' },
} as const

/** Reads tags, so only the manga studio offers it. */
export const TAG_PAINTER = {
  ...PAINTER,
  id: 'stand-in-tag-painter',
  name: 'Stand-in manga painter',
  promptStyle: 'tags',
  rank: 2,
  components: { model: 'checkpoints/stand-in-tag-painter.safetensors' },
} as const

export const MODELS = [WRITER, SECOND_WRITER, PAINTER, TAG_PAINTER]

export type StandInModel = (typeof MODELS)[number]

const FILE_BYTES = 2 * 2 ** 20

/** A model's file. Every script is padded to one size, so that another can take its place in an installed model. */
export const modelFile = (model: StandInModel, script: object = {}) =>
  Buffer.from(JSON.stringify({ standIn: model.id, ...script }).padEnd(FILE_BYTES))

export const pathOf = ({ components }: StandInModel): string => Object.values(components)[0]

/** Its address on the model hub, without the host. */
export const hubPathOf = (model: StandInModel) => `ggml-org/stand-in/resolve/main/${pathOf(model)}`

/** The list that the site publishes. It retires the suite's own models, of which the stand-in hub has none. */
export const publishedList = () => ({
  files: Object.fromEntries(
    MODELS.map(model => [
      pathOf(model),
      {
        url: `${settings.modelHub}/${hubPathOf(model)}`,
        size: FILE_BYTES,
        sha256: createHash('sha256').update(modelFile(model)).digest('hex'),
      },
    ]),
  ),
  models: [
    ...MODELS,
    // The suite reads nothing but the mark of a model that it knows, yet the entry has to pass its rules.
    ...[...builtIn, ...extraWriters].map(({ id, name }) => ({
      id,
      name,
      retired: true,
      components: PAINTER.components,
    })),
  ],
})
