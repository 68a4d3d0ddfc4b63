// What leaves the studio as a download, and a manga file that comes in.

import { strToU8, zipSync } from 'fflate'
import { parseJson } from '../../../src/common/files/json.ts'
import { escapeXml } from '../../../src/common/text.ts'
import { recordOf } from '../../../src/common/values.ts'
import { $, sentenceOf } from './calls.ts'
import { checkStop, say, whileBusy } from './manga-ai.ts'
import { blank, drawPage } from './manga-canvas.ts'
import { projectOf } from './manga-model.ts'
import { type PdfPage, pdfOf } from './manga-pdf.ts'
import { changed, openPage, replaceProject, showFailure, showToast, state } from './manga-state.ts'

const POSTS: Record<string, [number, number]> = { instagram: [1080, 1080], story: [1080, 1920], twitter: [1600, 900] }

const title = () => state.project.title || 'comic'
const pageName = () => `${title()}-page-${state.page + 1}`

const pictureOf = (canvas: HTMLCanvasElement, type = 'image/png') =>
  new Promise<Blob>(resolve => canvas.toBlob(blob => resolve(blob!), type, 0.92))
const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer())

function download(download: string, file: Blob) {
  const link = { href: URL.createObjectURL(file), download }
  Object.assign(document.createElement('a'), link).click()
  return link
}

function exported(make: () => Promise<[name: string, file: Blob]>, panels = openPage()) {
  const isEmpty = !panels.some(({ art }) => art)
  state.lastExportError = isEmpty ? 'Draw a panel first.' : ''
  if (isEmpty) return showToast(state.lastExportError, 'warning')
  return whileBusy('Exporting', async () => {
    const [name, file] = await make().catch(error => {
      state.lastExportError = sentenceOf(error)
      throw error
    })
    checkStop()
    Object.assign($('xt-mgc-export-ready-link'), download(name, file), { textContent: 'Download' })
    $('xt-mgc-export-ready-msg').textContent = 'Export ready.'
    $('xt-mgc-export-ready-banner').hidden = false
  })
}

async function eachPage(work: (page: HTMLCanvasElement, n: number) => Promise<unknown>, scale = 1) {
  const { pages } = state.project
  for (const [n, page] of pages.entries()) {
    say(`Exporting page ${n + 1} of ${pages.length}`)
    await work(await drawPage(state.project, page, { scale }), n)
    checkStop()
  }
  const undrawn = pages.flatMap((page, n) => (page.every(({ art }) => art) ? [] : [String(n + 1)]))
  const list = new Intl.ListFormat('en-GB').format(undrawn)
  if (undrawn.length) showToast(`Panels still to draw on page ${list}.`, 'warning')
}

/** By it a reading program knows which way the pages turn. */
const comicInfo = () => `<?xml version="1.0" encoding="utf-8"?>
<ComicInfo><Title>${escapeXml(title())}</Title><PageCount>${state.project.pages.length}</PageCount><Manga>${state.project.rightToLeft ? 'YesAndRightToLeft' : 'No'}</Manga></ComicInfo>
`

export const EXPORTS = {
  png: () => exported(async () => [`${pageName()}.png`, await pictureOf(await drawPage(state.project, openPage()))]),

  pdf: () =>
    exported(async () => {
      const pages: PdfPage[] = []
      await eachPage(async page => {
        const { width, height } = page
        pages.push({ jpeg: await bytesOf(await pictureOf(page, 'image/jpeg')), width, height })
      }, 2)
      return [`${title()}.pdf`, pdfOf(pages, state.project)]
    }, state.project.pages.flat()),

  cbz: () =>
    exported(async () => {
      const files: Record<string, Uint8Array> = { 'ComicInfo.xml': strToU8(comicInfo()) }
      await eachPage(async (page, n) => {
        files[`${String(n + 1).padStart(3, '0')}.png`] = await bytesOf(await pictureOf(page))
      })
      return [`${title()}.cbz`, new Blob([new Uint8Array(zipSync(files, { level: 0 }))])]
    }, state.project.pages.flat()),

  social: () =>
    exported(async () => {
      const preset = $<HTMLSelectElement>('xt-mgc-social-preset').value
      const [width, height] = POSTS[preset]
      const page = await drawPage(state.project, openPage(), { scale: 2 })
      const scale = Math.min(width / page.width, height / page.height)
      const [wide, tall] = [page.width * scale, page.height * scale]
      const pen = blank(width, height)
      pen.drawImage(page, (width - wide) / 2, (height - tall) / 2, wide, tall)
      return [`${pageName()}-${preset}.png`, await pictureOf(pen.canvas)]
    }),
}

export function saveFile() {
  download(`${title()}.xmanga`, new Blob([JSON.stringify({ xmanga: 1, project: state.project })]))
}

/** It becomes a project of its own: the account's copy that it came from may have moved on. */
export async function openFile({ name, bytes }: { name: string; bytes: Uint8Array }) {
  const { xmanga, project } = recordOf(parseJson(new TextDecoder().decode(bytes)))
  if (!xmanga) return showFailure(`${name} could not be opened: it is not a manga file.`)
  if (!(await replaceProject(projectOf({ ...recordOf(project), id: '', cloudProjectId: 0 })))) return
  changed()
  showToast(`Opened ${name}.`)
}
