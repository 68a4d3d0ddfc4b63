import type { Page as Tab } from 'playwright-core'

/** Writes with an input method: the word grows, a key takes or drops it, and what it became stands there. */
export async function composeIn(tab: Tab, typed: string, key: 'Enter' | 'Escape', becomes: string) {
  const driver = await tab.context().newCDPSession(tab)
  const composed = (text: string) =>
    driver.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await composed(typed)
  const windowsVirtualKeyCode = 229
  for (const type of ['rawKeyDown', 'keyUp'] as const)
    await driver.send('Input.dispatchKeyEvent', { type, key, code: key, windowsVirtualKeyCode })
  if (becomes) await driver.send('Input.insertText', { text: becomes })
  else await composed('')
  await driver.detach()
}
