import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { shelf } from '../stand-ins/site/books.ts'
import { ADA, BRAM } from '../stand-ins/site/people.ts'
import { wholeSuite } from './person.ts'

// The pages as they were built before the tests; everything else runs from source.
vi.mock('../src/common/places.ts', async original => {
  const out = join(import.meta.dirname, '../out')
  if (!existsSync(join(out, 'shell/index.js'))) throw new Error('Build the suite first: npm run build')
  return { ...(await original<object>()), ownFile: (name: string) => join(out, name) }
})

const suite = await wholeSuite({ onboarded: true, step: 'done' })
const { ctx, services, press, type, sees } = suite
afterAll(() => suite.end())

async function signIn({ email, password }: typeof ADA) {
  await type('shell', 'input[type="email"]', email)
  await type('shell', 'input[type="password"]', password)
  await press('shell', 'button', 'Sign in')
}

test('sign in, write a chapter, switch workspace, sign out, sign in as somebody else', async () => {
  await signIn(ADA)
  await press('shell', 'a, button', 'My books')
  await press('write', '.book__card', 'The Lamplighter’s Daughter')
  await press('write', 'button', 'Add a chapter')
  await sees('write', '[aria-current]', 'Chapter 4')
  await type('write', '#chapterText', 'She counted the green lamps again. Forty.')
  const chapters = () => shelf(services).of(services.people.byEmail(ADA.email)!)[0]!.chapters
  await expect.poll(() => chapters()[3]?.content, { timeout: 10_000 }).toBe('She counted the green lamps again. Forty.')
  expect(await ctx.views.write!.page.runScript('typeof xtDesktop + typeof xtWriteStudioPayload')).toBe('objectfunction')

  await press('shell', 'button', 'Manga')
  await sees('shell', 'h1', 'What story shall we draw, Ada?')
  expect(ctx.views.write!.isVisible()).toBe(false)
  await press('shell', 'button', 'Write')
  await expect.poll(() => ctx.views.write!.isVisible(), { timeout: 10_000 }).toBe(true)

  await press('shell', 'button', 'Ada')
  await press('shell', 'button, [role="menuitem"]', 'Sign out')
  await press('shell', '#sheets button', 'Sign out')
  await sees('shell', 'button', 'Sign in')
  expect([ctx.views.write, ctx.account!.token.get(), services.held.sessions]).toEqual([null, '', {}])

  await signIn(BRAM)
  await expect.poll(() => ctx.prefs.get('lastPlace'), { timeout: 20_000 }).toEqual({})
  // Past the first run, which a new person begins with.
  ctx.prefs.set({ onboarded: true })
  await suite.window.keyboard.press('F5')
  await sees('shell', 'h1', 'What will you write today, Bram?')
  await press('shell', 'a, button', 'My books')
  await sees('write', '.book__card', '3 chapters')
}, 120_000)
