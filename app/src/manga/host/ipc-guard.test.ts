import { expect, test } from 'vitest'
import { SITE } from '../../main/core/config.ts'
import { startManga } from './host.fixture.ts'

test('a page with other people’s work reaches no key, engine, file or share of the person', async () => {
  const { desktop, manga } = await startManga()
  const answered = []
  for (const channel of desktop.answering().filter(name => name.startsWith('xm:'))) {
    const answer = await desktop.request(manga(), channel, [{}], { address: `${SITE}/manga-gallery.php` })
    if (answer !== null) answered.push(channel)
  }
  // Whoever adds a channel decides here who may use it.
  expect(answered.sort()).toEqual([
    'xm:lai-state',
    'xm:ownkey-status',
    'xm:settings-get',
    'xm:settings-reset',
    'xm:settings-set',
    'xm:suite-open',
  ])
})
