import { afterAll, afterEach, expect, test } from 'vitest'
import { bundled, mangaPages, STUDIO } from '../page.fixture.ts'

const { open, closePages, close } = await mangaPages()
const [overlay, hook] = await Promise.all(['overlay', 'hook'].map(name => bundled(`scene/gen-${name}.bridge.ts`)))
afterEach(closePages)
afterAll(close)

async function studio() {
  const opened = await open(STUDIO)
  const { page } = opened
  await page.evaluate(`${overlay}\n;\n${hook}\n;\n${hook}`)
  return {
    ...opened,
    busy: (message: string | null) =>
      page.evaluate(message => {
        document.getElementById('xt-mgc-gen-overlay')!.hidden = message === null
        document.getElementById('xt-mgc-gen-overlay-msg')!.textContent = message
      }, message),
    /** Of each scene: where it stands, its chip and its message. */
    scenes: () =>
      page
        .locator('.xt-app-gen-host > .xt-gen')
        .evaluateAll(all =>
          all.map(scene =>
            [
              scene.parentElement!.id,
              ...[...scene.querySelectorAll('.xg-footer span')].map(part => part.textContent),
            ].join(' | '),
          ),
        ),
    mount: (size: string, opts: object) =>
      page.evaluate(`host = document.body.appendChild(document.createElement('div')); host.style = 'position: fixed; ${size}'
        void (scene = XTGenOverlay.mount(host, ${JSON.stringify(opts)}))`),
  }
}

test('one scene follows the studio’s words and medium, and Stop stays in reach', async () => {
  const { page, button, busy, scenes } = await studio()
  await busy('Drawing  panel 1')
  await expect.poll(scenes).toEqual(['xt-mgc-gen-overlay | Manga · Drawing | Drawing panel 1'])
  const first = (await page.locator('.xt-gen').elementHandle())!
  await button('Stop').click()
  expect(await page.locator('#xt-mgc-gen-overlay-msg').isVisible()).toBe(false)

  await button('Webtoon').click()
  await busy('Lettering the page')
  await expect.poll(scenes).toEqual(['xt-mgc-gen-overlay | Webtoon · Writing | Lettering the page'])
  await busy('Exporting the story…')
  await expect.poll(scenes).toEqual(['xt-mgc-gen-overlay | Webtoon · Exporting | Exporting the story…'])
  expect(await first.evaluate(scene => scene.isConnected)).toBe(true)

  await busy('loading page 2')
  await expect.poll(() => page.locator('.xt-gen, .xt-app-gen-host').count()).toBe(0)
})

test('a planned change gives way to the overlay, and the ideas’ scene never reads its own words', async () => {
  const { page, add, busy, scenes } = await studio()
  await add(
    '<div id="xt-mgc-ai-change" class="is-busy"></div><div hidden><div id="xtMgcAssistLoading">Thinking</div></div>',
    '.ps-side',
  )
  await expect.poll(scenes).toEqual(['xt-mgc-canvas-stage-shell | Manga · Writing | Planning the change…'])
  await page.evaluate('xtMgcAssistLoading.parentElement.hidden = false')
  await busy('')
  const both = (words: string) => [
    `xtMgcAssistLoading | Manga · Writing | ${words}`,
    'xt-mgc-gen-overlay | Manga · Drawing | Working…',
  ]
  await expect.poll(scenes).toEqual(both('Thinking'))
  await page.evaluate(`xtMgcAssistLoading.textContent = 'Thinking harder'`)
  await expect.poll(scenes).toEqual(both('Thinking harder'))
})

test('the card fits its host, and a scene that the page took away ends', async () => {
  const { page, mount } = await studio()
  await mount('width: 1000px; height: 400px', { mode: 'noir', kind: 'sound' })
  expect(await page.locator('.xg-footer').innerText()).toMatch(/^Comic · Drawing\s+Working…$/)
  const width = () => page.locator('.xg-card').evaluate(card => card.clientWidth)
  expect(await width()).toBe(540)
  for (const [host, card] of [
    [500, 470],
    [100, 160],
  ]) {
    await page.evaluate(`host.style.width = '${host}px'`)
    await expect.poll(width).toBe(card)
  }
  await page.evaluate('host.remove()')
  await page.clock.runFor(1000)
  expect(
    await page.evaluate(
      `scene.setMode('manga'); [host.children.length, scene.el.querySelector('.xg-chip').textContent]`,
    ),
  ).toEqual([0, 'Comic · Drawing'])
})

test('each stage shows its medium’s three pictures, moves, and stands complete when asked to', async () => {
  const { page, mount } = await studio()
  await mount('width: 800px; height: 600px', {})
  const stage = () =>
    page.locator('.xg-stage').evaluate(async stage => {
      const pictures = [...stage.querySelectorAll('img')]
      await Promise.all(pictures.map(picture => picture.decode()))
      const parts = [...stage.querySelectorAll('img, .xg-balloon')]
      return {
        pictures: [...new Set(pictures.map(({ src }) => src))],
        moves: stage.getAnimations({ subtree: true }).length > 0,
        isComplete: parts.every(part => part.checkVisibility({ opacityProperty: true })),
      }
    })
  const seen = new Set<string>()
  for (const reducedMotion of ['no-preference', 'reduce'] as const) {
    await page.emulateMedia({ reducedMotion })
    for (const mode of ['manga', 'comic', 'webtoon'])
      for (const kind of ['art', 'text', 'export']) {
        await page.evaluate(`scene.setMode('${mode}'); scene.setKind('${kind}')`)
        const { pictures, moves, isComplete } = await stage()
        expect([pictures.length, moves, moves || isComplete]).toEqual([3, reducedMotion !== 'reduce', true])
        for (const picture of pictures) seen.add(picture)
      }
  }
  expect(seen.size).toBe(9)
})
