// The studio's online AI, played by the stand-in writer and painter. With Local AI the page asks here only for the
// wording of a panel's prompt, which is no AI's work.

import { listOf, stringOf } from '../../src/common/values.ts'
import { answerTo } from '../engines/answers/index.ts'
import { paint } from '../engines/paint.mjs'
import { done, pageCalls } from './callers.ts'
import type { Json, Routes } from './http.ts'
import type { Services } from './services.ts'

const promptOf = ({ scene, format }: Json) => `A ${stringOf(format)} panel without lettering. ${stringOf(scene)}`

export const mangaAi = (services: Services): Routes => ({
  'POST /api/public-tool-manga.php': pageCalls(services, {
    local_prompt: (_person, fields) =>
      done({ prompt: promptOf(fields), short_prompt: `${stringOf(fields.format)}, ${stringOf(fields.scene)}` }),
    draw(_person, fields) {
      const png = paint({ width: 640, height: 640, prompt: promptOf(fields), seed: Date.now() })
      return done({ image: `data:image/png;base64,${png.toString('base64')}` })
    },
  }),
  'POST /api/public-tool-manga-script.php': pageCalls(services, {
    plan: (_person, { messages }) => done({ text: answerTo({ messages: listOf(messages) }) }),
  }),
})
