import { add, btn, h } from '../../../shell/kit/elements.ts'
import { note } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'

const CREDITS = [
  ['Voices', 'Qwen3-TTS (Alibaba Qwen, Apache 2.0), Kokoro (Apache 2.0) and Microsoft Edge online voices'],
  ['Listening back', 'Whisper (OpenAI, MIT)'],
  ['Audio', 'FFmpeg (LGPL/GPL)'],
  ['Reading text', 'Mozilla Readability, mammoth, PDF.js and fflate'],
]

const PAGES = { Support: 'support', Terms: 'terms', Privacy: 'privacy' }

export async function about(body: HTMLElement) {
  const { version, build, companySite } = await A.call('app.info')
  add(body, [
    h(
      'div.panel.stack',
      h(
        'div.about-head',
        A.knot(),
        h(
          'div',
          h('h2', 'Audiobooks in Quillane Forge'),
          h('p.dim.selectable', `Version ${version}${build ? ` (${build})` : ''} · the audiobook studio is free`),
        ),
      ),
      h(
        'dl.credits',
        CREDITS.map(([part, makers]) => [h('dt', part), h('dd', makers)]),
      ),
    ),
    note(
      '',
      'AI voices can sound like real people. Only clone a voice you own or have permission to use, and label AI narration where you publish it.',
    ),
    h(
      'div.line-up',
      Object.entries(PAGES).map(([label, page]) => btn('', null, label, () => A.try('app.site', page))),
      btn('', 'external-link', new URL(companySite).host, () => A.try('app.open', companySite)),
    ),
  ])
}
