import { expect, test } from 'vitest'
import { linkFor, linksForPage } from './links.ts'

const kobo = (n: number) => ({ store: 'kobo', label: 'Kobo', url: `https://www.kobo.com/${n}` })
const twelve = Array.from({ length: 12 }, (_, n) => kobo(n))
const shop = (store: string) => ({ store, label: '', url: `https://${store}.com/b` })

test.each([
  [[], 'http://kobo.com/1', 'A link starts with https://'],
  [[], 'https://kobo.com.evil.example/1', 'That isn’t a store or checkout this list knows.'],
  [[], 'https://me:secret@kobo.com/1', 'That isn’t a store or checkout this list knows.'],
  [[], 'https://www.paypal.com/signin', 'For PayPal'],
  [[], `https://www.kobo.com/1?from=${'x'.repeat(2000)}`, 'too long to keep'],
  [twelve, 'https://WWW.kobo.com/1', 'That link is already here.'],
  [twelve, 'https://www.kobo.com/12', 'Twelve links at most.'],
  [[shop('payhip')], 'https://ko-fi.com/s/1', 'One checkout of your own at a time.'],
])('%#: %j and %s', (links, address, said) => {
  expect(linkFor(links, address)).toMatchObject({ said: expect.stringContaining(said) })
})

test('a page gets the first checkout of one’s own, apart from the stores', () => {
  expect(linksForPage([shop('payhip'), kobo(1), shop('gumroad')])).toEqual({
    links: [{ store: 'kobo', url: 'https://www.kobo.com/1' }],
    direct: 'https://payhip.com/b',
  })
})
