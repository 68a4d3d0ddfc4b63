import { afterAll, beforeEach, expect, test } from 'vitest'
import { launchBrowser } from '../../../../../test/browser.ts'
import { ownFile } from '../../../../common/places.ts'
import { scriptText } from '../../scripts.ts'
import { soon } from '../../wait.fixture.ts'
import { NAMED_BY_PARTS } from './roles.ts'
import type { TreeAct, TreeNews, TreeNode, TreeText } from './types.ts'

// What a screen reader is told of a page, read in a page of its own: no suite, no window.

declare const told: TreeNews[]

const browser = await launchBrowser()
afterAll(() => browser.close())
let page = await browser.newPage()
beforeEach(async () => {
  await page.close()
  page = await browser.newPage({ viewport: { width: 1000, height: 700 } })
})

async function read(html: string) {
  await page.setContent(`<!doctype html><title>T</title>${html}`)
  await page.evaluate(`var told = []; var desktopSend = ({ news }) => told.push(news)`)
  await page.evaluate(scriptText(ownFile('desktop/chromium/bridge/tree.bridge.js')))
  await page.waitForFunction('told.length')
  return page.evaluate(() => told[0]!)
}
const act = (what: TreeAct) => page.evaluate(`desktopTree.act(${JSON.stringify(what)})`)

function wordsOf(nodes: TreeNode[], { name, parts }: TreeNode): string {
  const words = parts.map(part =>
    typeof part === 'string' ? part : wordsOf(nodes, nodes.find(({ id }) => id === part)!),
  )
  return name || words.join('')
}

const PIC = 'src="data:image/gif;base64,R0lGODlhAQABAAAAACw="'

test('roles and names are those that the browser itself would give', async () => {
  const { nodes } =
    await read(`<nav aria-label="Places"><a href="#a">A <b>b</b></a> <a href="#b"><img alt="Pic" ${PIC}></a>
    <a href="#c" title="Tip"><svg width=9 height=9><circle r=3 /></svg></a><a>No link</a></nav>
    <h1>Head <em>ing</em></h1><h2><button>In a heading</button></h2><div role="heading" aria-level="3">Own</div>
    <button disabled>Off</button><button aria-label="Close" title="Shut">x</button><button title="Only a tip"></button>
    <button>Seen<span hidden>not</span><span aria-hidden=true>nor</span></button><div role=button tabindex=0>Made</div>
    <div aria-hidden=true><button>No</button></div><div hidden><button>No</button></div><div inert><button>No</button></div>
    <div style="visibility:hidden"><button>No</button><button style="visibility:visible">Yes</button></div>
    <details><summary>More</summary><button>No</button></details><details open><summary>Open</summary><button>Yes too</button></details>
    <label>Name <input value="abc"></label><label for=q>Quest</label><input id=q type=search><input placeholder="A hint">
    <span id=l1>First</span> <span id=l2 hidden>second</span><input aria-labelledby="l1 l2"><textarea title="Tip" placeholder="Hint"></textarea>
    <select aria-label=Kind><option>a<option selected>b</select><label><input type=checkbox checked> Check <b>me</b></label>
    <input type=radio aria-label=Way><input type=range aria-label=Size><input type=submit><input type=button value=Go>
    <label for=s>Loud</label><button id=s role=switch aria-checked=false></button>
    <fieldset><legend>Set</legend><input aria-label=In></fieldset><section aria-label=Part><article>Art</article></section><section>Plain</section>
    <ul><li>One <a href="#x">two</a></li></ul><div role=alert>Fire</div><output>42</output><progress value=.5 aria-label=Done></progress><hr>
    <table><caption>Cap</caption><tr><th>Head<tr><td>Cell</table><img alt="Alone" ${PIC}><img alt="" ${PIC}>
    <svg width=9 height=9><title>Drawn</title><circle r=3 /></svg><div role=tablist><div role=tab tabindex=0>Tab</div></div>
    <div role=presentation><button>Kept</button></div><div contenteditable role=textbox aria-label=Rich><p>One</p></div>`)

  const driver = await page.context().newCDPSession(page)
  await driver.send('Accessibility.enable')
  const theirs = (await driver.send('Accessibility.getFullAXTree')).nodes
    .filter(({ ignored }) => !ignored)
    .map(({ role, name }): [string, string] => [role!.value, name?.value ?? ''])
  const THEIR_WORDS: Record<string, string> = { image: 'img', DisclosureTriangle: 'button' }
  const COMPARED =
    /^(?:button|checkbox|combobox|heading|img|link|navigation|progressbar|radio|region|searchbox|slider|switch|tab|table|textbox)$/
  const lines = (all: [string, string][]) =>
    all
      .map(([role, name]) => [THEIR_WORDS[role] ?? role, name.trim()] as const)
      // A drawing without a name says nothing to anybody.
      .filter(([role, name]) => COMPARED.test(role) && (role !== 'img' || name))
      .map(([role, name]) => `${role} ${name}`)
      .sort()
  const ours = nodes.map((node): [string, string] => [
    node.role,
    NAMED_BY_PARTS.has(node.role) ? wordsOf(nodes, node) : node.name,
  ])
  expect(lines(ours)).toEqual(lines(theirs))
  expect(lines(ours).length).toBeGreaterThan(30)
})

test('a text that is edited in place is one text, and its cursor goes where it is put', async () => {
  const { texts, nodes } = await read(`<div id="rich" contenteditable role="textbox"><p>One <b>two</b></p>
    <p><br></p><ul><li>drei</li><li>أربعة</li></ul>five<br>six</div>`)
  const TEXT = 'One two\n\ndrei\nأربعة\nfive\nsix'
  expect(texts).toMatchObject([{ text: TEXT }])
  const { id } = nodes.find(({ role }) => role === 'textbox')!
  await page.focus('#rich')
  const wrong: number[] = []
  for (let at = 0; at <= TEXT.length; at++) {
    await act({ do: 'select', id, start: at, end: Math.min(at + 2, TEXT.length), step: 1 })
    const places = await page.evaluate(async () => {
      // Nobody moves it faster.
      await new Promise(go => setTimeout(go, 40))
      return told.flatMap(news => news.texts).at(-1)
    })
    if (places?.start !== at || places.end !== Math.min(at + 2, TEXT.length)) wrong.push(at)
  }
  expect(wrong).toEqual([])
})

test('a secret is never told, nor a name as markup', async () => {
  const { nodes, texts } = await read(`<input type="password" value="lamp-black" aria-label="Password">
    <label for="p">Say lamp</label><input id="p" type="password" value="lamp-black"><button aria-label="&lt;b&gt;Go&lt;/b&gt;"></button>`)
  expect(JSON.stringify({ nodes, texts })).not.toContain('lamp-black')
  expect(nodes.find(({ role }) => role === 'button')?.name).toBe('<b>Go</b>')
  await page.focus('#p')
  await page.keyboard.type('more-of-it')
  await page.waitForTimeout(300)
  expect(JSON.stringify(await page.evaluate('told'))).not.toContain('more')
})

test('a page that never rests is told of now and then, one that rests not at all, and typing at once', async () => {
  await read('<p id="n">0</p><textarea id="t"></textarea>' + '<p>Words</p>'.repeat(500))
  const during = await page.evaluate(async () => {
    const before = told.length
    for (let n = 1; n <= 60; n++) {
      document.querySelector('#n')!.textContent = String(n)
      await new Promise(requestAnimationFrame)
    }
    return told.length - before
  })
  expect(during).toBeLessThanOrEqual(12)
  const last = () => page.evaluate(() => told.flatMap(({ nodes }) => nodes).at(-1)?.parts)
  await expect.poll(last, soon).toEqual(['60'])

  await page.focus('#t')
  await page.keyboard.type('lamp')
  const typed = () => page.evaluate(() => told.flatMap(({ texts }) => texts).reduce((all, { text }) => all + text, ''))
  await expect.poll(typed, soon).toBe('lamp')
  // A script writes where no event tells of it.
  await page.evaluate(`t.value = 'lamps'`)
  await expect.poll(typed, soon).toBe('lamps')
  const sent = await page.evaluate('told.length')
  await page.waitForTimeout(2500)
  expect(await page.evaluate('told.length')).toBe(sent)
})

test('what is written into a field keeps what was typed there meanwhile', async () => {
  const { nodes } = await read('<textarea id="t">One</textarea>')
  const { id } = nodes.find(({ role }) => role === 'textbox')!
  const turn = async () => (await page.evaluate(() => told.flatMap(({ texts }) => texts).at(-1) as TreeText)).turn
  const before = await turn()
  await page.focus('#t')
  await page.keyboard.press('End')
  await page.keyboard.type(' two')
  const write = async (text: string, cursor: number, since?: number) =>
    act({ do: 'write', id, text, cursor, turn: since ?? (await turn()) })
  expect(await write('Ones', 4, before)).toBeNull()
  expect(await write('One or two', 7)).toEqual({ write: 'or ' })
  // What is typed next belongs behind it, not behind the letter that both begin with.
  expect(await write('One the two', 8)).toEqual({ write: 'the ' })
  expect(await page.evaluate(() => document.querySelector('textarea')!.selectionStart)).toBe(4)
})

test('what is selected in a text that has changed since is selected where it stands now', async () => {
  const { nodes, texts } = await read('<textarea id="t">Once upon</textarea>')
  const { id } = nodes.find(({ role }) => role === 'textbox')!
  const { step } = texts[0]!
  await page.focus('#t')
  await page.evaluate(() => document.querySelector('textarea')!.setSelectionRange(0, 0))
  await page.keyboard.type('the ')
  await page.waitForFunction(() => told.some(news => news.texts.some(text => text.start === 4)))
  await page.keyboard.press('End')
  await page.keyboard.type(' a')
  const selected = async (start: number, end: number) => {
    await act({ do: 'select', id, start, end, step })
    return page.evaluate(() => String(getSelection()))
  }
  expect([await selected(5, 9), await selected(0, 9), await selected(1, 4)]).toEqual([
    'upon a',
    'the Once upon a',
    'nce',
  ])
})

test('a dialog that calls itself modal shuts off its page while it has the focus, and never the window', async () => {
  await read(`<button id="open">Open</button><p>Behind</p><div role="status">Saved</div>
    <div aria-hidden="true"><output>Hidden</output></div><ul id="list" role="listbox"><li role="option">Mystery</ul>
    <div role="dialog" aria-modal="true" aria-label="Sheet"><input id="in" aria-controls="list" aria-label="Kind"></div>
    <dialog aria-label="Real" id="real"><button>Yes</button></dialog>`)
  async function heardAfter(step: string) {
    await page.evaluate(`desktopTree.end(); told = []; ${step}`)
    await page.evaluate(scriptText(ownFile('desktop/chromium/bridge/tree.bridge.js')))
    await page.waitForFunction('told.length')
    const nodes = await page.evaluate(() => told[0]!.nodes)
    expect(JSON.stringify(nodes)).not.toContain('aria-modal')
    return nodes.slice(1).map(node => wordsOf(nodes, node))
  }
  const ALL = ['Open', 'Behind', 'Saved', 'Mystery', 'Mystery', 'Sheet', 'Kind']
  expect(await heardAfter('')).toEqual(ALL)
  expect(await heardAfter('document.querySelector("#in").focus()')).toEqual([
    'Sheet',
    'Kind',
    'Mystery',
    'Mystery',
    'Saved',
  ])
  expect(await heardAfter('document.querySelector("#open").focus()')).toEqual(ALL)
  expect(await heardAfter('document.querySelector("#real").showModal()')).toEqual(['Real', 'Yes'])
})

test('a flood of elements and letters ends somewhere, and what is in sight comes first', async () => {
  const { nodes } = await read(`<p>First</p><div style="position: absolute; top: 2000px" id=far></div>
    <div id=all></div><script>
      far.innerHTML = '<p>Far</p>'.repeat(5000)
      all.innerHTML = '<button style="position: absolute; top: 0">Near</button>'.repeat(20000)
    </script>`)
  expect(nodes.length).toBeLessThan(10_000)
  expect(nodes.filter(({ role }) => role === 'button').length).toBeGreaterThan(1000)
  const long = await read(`<div id=all></div><script>
    all.innerHTML = '<button aria-valuetext="' + 'v'.repeat(1e4) + '" aria-label="' + 'n'.repeat(1e4) + '"></button>'.repeat(3000)
      + ('<p>' + 't'.repeat(1e4)).repeat(1000)
  </script>`)
  expect(JSON.stringify(long).length).toBeLessThan(2_000_000)
})

test('a password that was shown for a moment is told as a whole when it is shown again, and never in between', async () => {
  const first = await read('<input id=word aria-label=Word value=abc>')
  expect(first.texts).toMatchObject([{ text: 'abc' }])
  const change = async (type: string) => {
    const count = await page.evaluate(kind => {
      document.querySelector('input')!.type = kind
      return told.length
    }, type)
    await page.waitForFunction(before => told.length > before, count)
    return page.evaluate(before => told[before]!, count)
  }
  expect(JSON.stringify(await change('password'))).not.toContain('abc')
  expect((await change('text')).texts).toMatchObject([{ at: 0, removed: 0, text: 'abc' }])
})
