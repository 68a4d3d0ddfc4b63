// A book's page for the tests of one file: one browser, one suite, and a new page for every test.

import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import { type AudioSuite, type AudioSuiteOptions, audioSuite } from '../../host/host.fixture.ts'
import type { Book, Job, ProjectTab, Queue } from '../frame/page-state.ts'
import { type AudioBrowser, type AudioPage, audioBrowser, type PageOptions } from '../page.fixture.ts'

// Voices, joins and exports run for real: a busy machine takes many times as long.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 })

export const refusing = (sentence: string) => () => Promise.reject(new Error(sentence))

export const jobOf = ({ id: pid, data, chapters }: Book, place: number, more: Partial<Job> = {}): Job => ({
  id: `job${place}`,
  pid,
  cid: chapters[place]?.id ?? `c${place}`,
  label: `${data.title} · ${chapters[place]?.title ?? place}`,
  state: 'queued',
  held: false,
  review: false,
  lines: null,
  started: null,
  todo: null,
  ...more,
})

function withWays(it: AudioPage) {
  const { page } = it
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  return {
    ...it,
    button,
    tab: (name: string) => page.getByRole('tab', { name, exact: true }).click(),
    choose: (name: string) => page.getByRole('menuitem', { name, exact: true }).click(),
    dialog: () => page.getByRole('dialog').last(),
    sees: (text: string | RegExp) => page.getByText(text).first().waitFor(),
    toasts: () => page.locator('.toast > span').allInnerTexts(),
    async openBook(id: string, tab: ProjectTab = 'chapters') {
      await it.inPage(
        (A, id, tab) => {
          A.state.projectTab = tab
          A.go('project', id)
        },
        id,
        tab,
      )
      await page.locator(`[data-place="project:${id}"] [data-tab="${tab}"] > *`).first().waitFor()
    },
    /** In the host's place from now on, and the page has heard of it. */
    async queueHolds(more: Partial<Queue>) {
      const queue = { jobs: [], books: [], failed: [], paused: false, running: null, left: null, ...more }
      it.answer('record.queue', () => queue)
      await it.send('record', { type: 'idle', held: false })
      await expect.poll(() => it.inPage(A => A.state.queue)).toEqual(queue)
    },
  }
}

export type BookPage = ReturnType<typeof withWays>

export function bookPages(options: AudioSuiteOptions = {}) {
  let browser: AudioBrowser
  let audio: AudioSuite
  let it: AudioPage | undefined

  beforeAll(async () => {
    ;[browser, audio] = await Promise.all([audioBrowser(), audioSuite(options)])
  })

  afterEach(async () => {
    await it?.close()
    expect(it?.errors ?? []).toEqual([])
  })

  afterAll(async () => {
    await audio.close()
    await browser.end()
  })

  return {
    audio: () => audio,
    async open(more: PageOptions = {}) {
      it = await browser.open({ audio, ...more })
      return withWays(it)
    },
  }
}
