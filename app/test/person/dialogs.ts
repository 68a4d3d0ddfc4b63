// The desktop's own dialogs, answered as a person does. Each waits until its dialog is there and until it is gone.

import { basename, dirname } from 'node:path'
import type { Locator, Page } from 'playwright-core'

export function dialogsOf(window: () => Page) {
  /** The newest one; it stays the same element when the next takes its place. */
  async function answering<Value>(selector: string, work: (dialog: Locator) => Promise<Value>) {
    const dialog = window().locator(selector).last()
    const element = await dialog.elementHandle()
    const value = await work(dialog)
    await element?.waitForElementState('hidden')
    return value
  }

  const files = (work: (dialog: Locator) => Promise<unknown>) =>
    answering('dialog.file-dialog', async dialog => {
      await dialog.locator('.crumb').first().waitFor()
      const title = await dialog.getByRole('heading').first().innerText()
      const [name = ''] = await dialog
        .locator('.save-name')
        .evaluateAll(all => all.map(one => (one as HTMLInputElement).value))
      await work(dialog)
      return { title, name }
    })

  async function typePath(dialog: Locator, path: string) {
    await dialog.getByRole('listbox', { name: 'Files' }).press('/')
    await dialog.getByRole('textbox', { name: 'Path' }).fill(path)
    await window().keyboard.press('Enter')
  }

  async function enterFolder(dialog: Locator, folder: string) {
    await typePath(dialog, folder)
    await dialog.locator('.crumb:disabled').getByText(basename(folder), { exact: true }).waitFor()
  }

  const accept = (dialog: Locator) => dialog.locator(':scope > footer > .primary').click()

  return {
    /** One file, or several of one folder. Answers the dialog's title. */
    open: (...paths: string[]) =>
      files(async dialog => {
        if (paths.length === 1) return typePath(dialog, paths[0])
        await enterFolder(dialog, dirname(paths[0]))
        for (const path of paths)
          await dialog
            .locator(`.file-row[data-name=${JSON.stringify(basename(path))}]`)
            .click({ modifiers: ['Control'] })
        await accept(dialog)
      }),
    folder: (path: string) =>
      files(async dialog => {
        await enterFolder(dialog, path)
        await accept(dialog)
      }),
    /** A whole path where no file is yet. Answers the dialog's title and the name that it proposed. */
    save: (path: string) =>
      files(async dialog => {
        await dialog.getByRole('textbox', { name: 'Name' }).fill(path)
        await accept(dialog)
      }),
    /** Of a file dialog. */
    cancel: () => files(dialog => dialog.getByRole('button', { name: 'Cancel' }).click()),
    /** Presses a button of a message box. Answers its words. */
    message: (button: string) =>
      answering('dialog.message', async dialog => {
        const words = await dialog.locator('.words').innerText()
        await dialog.getByRole('button', { name: button, exact: true }).click()
        return words
      }),
  }
}
