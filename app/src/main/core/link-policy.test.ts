import { expect, test } from 'vitest'
import { MANGA_SITE, OLD_SITE, SITE } from './config.ts'
import { isSite, isSiteOrigin, studioUrl, where } from './link-policy.ts'

const write = { kind: 'view', ws: 'write' }
const manga = { kind: 'view', ws: 'manga' }
const browser = { kind: 'browser' }
const block = { kind: 'block' }

test.each([
  ['/dashboard/media.php', '', { kind: 'app', go: { page: 'library' } }],
  ['/dashboard/connect-ai/', 'manga', { kind: 'app', go: { page: 'ai' } }],
  ['/manga-account', '', { kind: 'app', go: { page: 'settings', tab: 'account' } }],
  ['/DASHBOARD/', 'manga', { kind: 'home', ws: 'write' }],
  ['/', 'manga', { kind: 'home', ws: 'manga' }],
  ['/index.php?x=1', '', { kind: 'home', ws: 'write' }],
  ['/Index.php', '', browser],
  ['/login', '', { kind: 'auth' }],
  ['/logout.php', '', { kind: 'logout' }],
  ['/auth/apple/callback', 'manga', manga],
  ['/auth/google/start', '', browser],
  ['/export-all', 'manga', write],
  ['/api/upload', 'manga', manga],
  ['/api/upload', '', write],
  ['/tools/ai-comic-studio?manga_project_id=3', 'write', manga],
  ['/download', '', browser],
  ['/pricing', '', browser],
] as const)('the site’s %s pressed in %j', (path, from, answer) => {
  expect(where(SITE + path, from)).toEqual(answer)
})

test.each([
  ['about:blank', write],
  ['about:blank#x', block],
  ['file:///etc/passwd', block],
  ['data:text/html,x', block],
  ['javascript:alert(1)', block],
  ['no address', block],
  [null, block],
  ['mailto:ada@quillane.example', browser],
  ['https://appleid.apple.com/auth', write],
  ['http://appleid.apple.com/auth', browser],
  [`${SITE}.evil.example/dashboard/x`, browser],
  [`${MANGA_SITE}/create/comic/`, manga],
  [`${MANGA_SITE}/create?a=1#b`, manga],
  [OLD_SITE.replace('https', 'http'), browser],
])('%s', (address, answer) => {
  expect(where(address)).toEqual(answer)
})

test('former addresses move to the studio with all they carry', () => {
  expect(studioUrl(`${OLD_SITE}/book/7?tab=write#end`)).toBe(`${SITE}/book/7?tab=write#end`)
  expect(studioUrl(`${MANGA_SITE}/gallery/?p=2`)).toBe(`${SITE}/manga-gallery.php?p=2`)
  expect(studioUrl(`${MANGA_SITE}/somewhere`)).toBe(`${SITE}/somewhere`)
})

test('the bridges serve exactly one origin', () => {
  expect([isSite(`${SITE}:8443/x`), isSiteOrigin(`${SITE}:8443/x`)]).toEqual([true, false])
  expect([isSite(SITE.replace('https', 'http')), isSiteOrigin(`${SITE}@evil.example/`)]).toEqual([false, false])
})

test('each answer has a route of its own', () => {
  const first = where(`${SITE}/dashboard/media.php`)
  if (first.kind === 'app') first.go.page = 'changed'
  expect(where(`${SITE}/dashboard/media.php`)).toEqual({ kind: 'app', go: { page: 'library' } })
})
