import { expect, test, vi } from 'vitest'
import { MANGA_SITE, SITE } from '../../main/core/config.ts'
import { startManga } from '../host/host.fixture.ts'
import { decide, LOCAL_OK, SUPPORT_OK } from './ai-guard.ts'
import { fromPatch, guardState } from './routes.ts'

const DRAW = '/api/public-tool-manga.php'
const CLOUD = 'art: Drawing in the cloud'
const part = (head: string, value: string) => `--b\r\nContent-Disposition: form-data; ${head}\r\n\r\n${value}\r\n`
const multipart = (...parts: string[]) => `${parts.join('')}--b--\r\n`
const file = (content: string) => part('name="action"; filename="a.png"', content)

test.each(
  [
    [DRAW, '', CLOUD],
    [`${DRAW}?action=local_prompt`, '{"action":"draw"}', null],
    [`${DRAW}?action=draw`, '{"action":"local_prompt"}', CLOUD],
    [DRAW, '{"panel":{"action":"running"}, "a":"action", "action" : "local_prompt"}', null],
    [DRAW, 'a=1&action=adopt_media', null],
    [DRAW, multipart(file('x'.repeat(300_000)), part('name="action"', 'adopt_media')), null],
    // The word stands there, but is not the request's action.
    [DRAW, '{"panel":{"action":"local_prompt"},"action":"draw"}', CLOUD],
    [DRAW, '{"prompt":"a&action=local_prompt&b"}', CLOUD],
    [DRAW, JSON.stringify({ prompt: '"action":"local_prompt"' }), CLOUD],
    [DRAW, 'prompt="action":"local_prompt"', CLOUD],
    [DRAW, multipart(file('local_prompt')), CLOUD],
    [DRAW, multipart(file('{"action":"local_prompt"}&action=local_prompt&')), CLOUD],
    [DRAW, multipart(part('name="prompt"', 'name="action"\r\n\r\nlocal_prompt')), CLOUD],
    [DRAW, '{"action":"local_prompt2"}', CLOUD],
    [DRAW, `{"a":"${'\\"'.repeat(200_000)}","action":"local_prompt"}`, CLOUD],
    // Named twice, the site may take either.
    [`${DRAW}?action=local_prompt&action=draw`, '', CLOUD],
    [DRAW, '{"action":"local_prompt","panel":{},"action":"Draw 2"}', CLOUD],
    [DRAW, 'action=local_prompt&action=draw', CLOUD],
    [DRAW, multipart(part('name="action"', 'local_prompt'), part('name="action"', 'draw')), CLOUD],
    [DRAW, 'action=local_prompt&action=local_prompt', null],
    [DRAW, '[{"action":"local_prompt"}]', CLOUD],
    [DRAW, '{"path":"C:\\\\","action":"local_prompt"}', null],
    [DRAW, '{"purpose": "character_sheet"}', 'art: The design sheet in the cloud'],
    [DRAW, 'action=focus_read', 'art: Reading panel art in the cloud, quietly'],
    ['/api/public-tool-manga-next-page.php', '', 'text: Writing in the cloud'],
    ['/api/cast-photo-look.php', '', 'art: Reading a picture in the cloud'],
    ['/api/support-chat.php', 'action=poll', null],
    ['/api/support-chat.php', '', 'help: The help chat'],
    ['/api/morvith-ask.php', 'action=poll', 'help: The help chat'],
    ['/api/morvith-thread.php', '', 'help: The help chat (in the background), quietly'],
    ['/api/manga-project.php', '', null],
    ['/api/manga-project.php/../new-ai.php', 'action=complete_project', 'unlisted: An online feature'],
    [`${DRAW}/more`, 'action=local_prompt', 'unlisted: An online feature'],
    ['/tools/save.php', '', null],
    [`${MANGA_SITE.toUpperCase().replace('WWW.', '')}${DRAW}`, '', CLOUD],
    [`https://other.example${DRAW}`, '', null],
    ['no address', '', null],
  ].map((row, number) => [number, ...row] as [number, string, string, string | null]),
)('request %i, to %s', (_n, path, text, verdict) => {
  const details = { address: path.startsWith('/') ? SITE + path : path, method: 'POST', body: Buffer.from(text) }
  const refused = decide(guardState('local'), details)
  expect(refused && `${refused.kind}: ${refused.label}${refused.background ? ', quietly' : ''}`).toBe(verdict)
  expect(decide(guardState('local'), { ...details, method: 'get' })).toBe(null)
  for (const route of ['own_key', 'plan', '', 'Local']) expect(decide(guardState(route), details)).toBe(null)
})

test('the lists are whole', () => expect([LOCAL_OK.size, SUPPORT_OK.size]).toEqual([31, 11]))

test.each([
  ['local', { route: 'local' }, 'own', true, null],
  ['plan', { route: 'local', mode: 'cloud' }, '', false, 'local'],
  ['', { route: 'plan' }, 'own', false, 'own_key'],
  ['', { route: 'plan' }, '', true, 'own_key'],
  ['PLAN', { route: 'plan' }, '', false, 'plan'],
  ['local', { route: 'plan' }, '', false, 'plan'],
  ['own_key', { route: 'plan' }, '', false, null],
  ['own_key', { route: 'plan' }, 'xandrel', true, 'plan'],
  ['', { mode: 'local' }, '', false, 'local'],
  ['own_key', { textMode: 'local' }, '', false, null],
  ['local', { mode: 'cloud' }, 'own', false, 'own_key'],
  ['local', { textMode: 'cloud' }, '', true, 'own_key'],
  ['local', { mode: 'local', textMode: 'cloud' }, '', false, 'plan'],
  ['plan', { mode: 'cloud' }, 'own', true, null],
  ['local', { active: 'a' }, 'own', true, null],
])('route %j with the switches %j', (now, patch, note, hasKey, next) =>
  expect(fromPatch(now, patch, note, hasKey)).toBe(next),
)

test('the hook refuses only the manga pages, logs each refusal and tells each kind once a minute', async () => {
  const { ctx, partition, request, heard, log } = await startManga()
  vi.useFakeTimers({ toFake: ['Date'] })
  const goes = partition.hooks.request![1]!
  ctx.prefs.setIn('routes', 'manga', 'local')
  for (let n = 0; n < 5; n++) expect(goes(request(`${DRAW}?action=draw`))).toBe(false)
  expect(log().match(/Refused with Local AI chosen: Drawing in the cloud \(\S+manga.php draw\)/g)).toHaveLength(5)
  for (const name of ['public-tool-manga-script', 'morvith-memory']) goes(request(`/api/${name}.php`))
  vi.advanceTimersByTime(60_001)
  expect(goes(request(DRAW, { pageId: null, referrer: `${SITE}/manga-gallery.php` }))).toBe(false)
  expect(heard('xm:ai-blocked').map(({ kind }) => kind)).toEqual(['art', 'text', 'art'])
  expect(goes(request(DRAW, { pageId: -1, referrer: `${SITE}/manga-gallery.php` }))).toBe(true)
  expect(goes(request(DRAW, { pageId: null, referrer: `${SITE}/dashboard/` }))).toBe(true)

  const cookie = () => partition.jar.all().find(({ name }) => name === 'xt_app_studio')?.value
  await goes(request('/tools/ai-comic-studio', { method: 'GET' }))
  expect(cookie()).toBeUndefined()
  expect(await goes(request('/tools/ai-comic-studio/?manga_project_id=3', { isMainFrame: true }))).toBe(true)
  expect(cookie()).toBe('comic')
})
