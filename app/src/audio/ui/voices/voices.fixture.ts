// What the tests of the voice screens share.

import { type AudioSuiteOptions, until } from '../../host/host.fixture.ts'
import type { AudioPage } from '../page.fixture.ts'

/** A computer that can run Qwen3-TTS and its designer. */
export const WITH_CARD = {
  computer: { gpus: [{ name: 'RTX 4070', vendor: 'NVIDIA', vramGB: 12 }] },
} as AudioSuiteOptions

export const refusing = (sentence: string) => () => Promise.reject(new Error(sentence))

/** Of the page that a test has open at the time. */
export const finders = (it: () => AudioPage) => ({
  button: (name: string | RegExp) => it().page.getByRole('button', { name, exact: true }),
  group: (name: string) => it().page.getByRole('group', { name, exact: true }),
  sees: (text: string | RegExp) => it().page.getByText(text).first().waitFor(),
  plays: (key: string) => until(() => it().inPage((A, key) => A.playing(key) && A.player.duration > 0, key)),
  isSilent: () => it().inPage(A => A.player.paused),
  /** Answers that were let go have reached the page. */
  settled: () => it().inPage(A => A.call('app.activity')),
})
