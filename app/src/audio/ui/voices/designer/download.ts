// The voice designer is a model of its own, and is fetched when it is first wanted.

import { h, icon } from '../../../../shell/kit/elements.ts'
import { bar, setBar } from '../../kit/controls.ts'
import { dotted } from '../../kit/format.ts'
import { A } from '../../kit/lib.ts'
import { whyUnusable } from '../copied-voices.ts'

/** The only engine that designs voices. */
export const DESIGNER = 'qwen-1.7b'

async function download() {
  const title = 'Downloading the voice designer…'
  const [progress, status] = [bar(2, title), h('small.dim', 'Starting…')]
  const card = h(
    'div.toast.designer-download',
    { 'data-stays': true },
    icon('loader-circle', 'spin'),
    h('div.item-words', h('b', title), progress, status),
  )
  document.getElementById('toasts')!.append(card)
  const stopHearing = A.on('setup', ({ id, pct, text }) => {
    if (id !== DESIGNER) return
    setBar(progress, pct)
    status.textContent = dotted(`${pct}%`, text)
  })
  const done = await A.try('voice.install', DESIGNER, { designer: true })
  stopHearing()
  card.remove()
  if (done) A.state.engines = await A.call('voice.engines', true).catch(() => A.state.engines)
  return !!done
}

let downloading = false

/** False when it can't run here, or was not downloaded. Fails when the engines can't be read. */
export async function ensureDesigner() {
  // Whoever asked first gets it; the card says why nothing opens yet.
  if (downloading) return false
  A.state.engines ??= await A.call('voice.engines')
  const engine = A.state.engines.local.find(({ id }) => id === DESIGNER)
  if (!engine || engine.fit.rating === 'no') {
    const quillane = (await whyUnusable()) === null ? 'the Quillane voices, ' : ''
    await A.modal({
      title: 'Voice design needs Qwen3-TTS',
      body: [
        engine?.fit.why && h('p', engine.fit.why),
        h(
          'p.dim',
          `Designing voices runs Qwen3-TTS (1.7B) on an NVIDIA graphics card with 8 GB or more, or a Mac with Apple silicon and 16 GB. You can still use ${quillane}Kokoro, Edge voices, or an online service’s voices.`,
        ),
      ],
      buttons: [{ label: 'OK', kind: 'primary' }],
    })
    return false
  }
  if (engine.designerReady) return true
  const text = 'The designer is a second Qwen3-TTS model (about 4.5 GB, downloaded once).'
  if (!(await A.confirm('Set up the voice designer?', text, 'Download'))) return false
  downloading = true
  try {
    return await download()
  } finally {
    downloading = false
  }
}
