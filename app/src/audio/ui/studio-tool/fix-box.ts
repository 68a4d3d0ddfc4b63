// "What was wrong?": the note about the selected sentences, and what came of the last one.

import { btn, type Child, h, icon } from '../../../shell/kit/elements.ts'
import { field } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { part } from './part.ts'
import { recordAffected, runFix } from './recording.ts'
import { tool } from './tool-state.ts'

const FOR_ONE = 'e.g. skipped a word · too fast · “Irene” should sound like eye-REE-nee'
const FOR_SEVERAL = 'e.g. “Holmes” sounds wrong, it should sound like HOHMZ'

function whoWorksItOut(ai: typeof tool.textAi): Child {
  if (!ai) return null
  if (ai.route !== 'none') return `Worked out by ${ai.label || 'your text AI'}.`
  const setUp = h('button.link', { type: 'button', onclick: () => A.go('settings:ai') }, 'Set one up')
  return ['Simple rules, no text AI. ', setUp, ' to understand more.']
}

function resultOf([fixed, paused]: readonly [typeof tool.fixed, boolean]): Child {
  if (!fixed) return null
  const { reply, fixes, recorded, lineIds, elsewhere } = fixed
  const others = elsewhere.lines
  const several = lineIds.length > 1
  const begun = several ? `Recording these ${lineIds.length} again.` : 'Recording it again; it plays when it’s ready.'
  const waits = `${several ? 'They are' : 'It is'} in line: recording is paused.`
  const kept = `The old ${several ? 'takes stay' : 'take stays'} under Takes.`
  const marked =
    others === 1
      ? '1 other sentence in the book uses that word; it is marked to record again.'
      : `${others} other sentences in the book use that word; they are marked to record again.`
  return [
    reply && h('p', reply),
    fixes.map(fix => h('p.fix-made', icon('check', 'sm'), fix)),
    recorded && h('p.dim', `${paused ? waits : begun} ${kept}`),
    others > 0 && [h('p', marked), btn('sm', 'mic', 'Record them now', () => recordAffected(elsewhere.words))],
  ]
}

export function fixBox(sentences: number) {
  const note = h('textarea', { rows: 3, maxlength: 600, placeholder: sentences > 1 ? FOR_SEVERAL : FOR_ONE })
  const button = part(btn('', null, null, run), (busy: boolean) => [
    busy ? icon('loader-circle', 'spin') : icon('wand'),
    h('span', busy ? 'Working it out…' : 'Fix and re-record'),
  ])
  const who = part(h('small.dim'), whoWorksItOut)
  const result = part(h('div.fix-result.selectable', { role: 'status' }), resultOf)
  const element = h('div.fix-box', field('What was wrong?', note), button, who, result)

  async function run() {
    if (!(await runFix(note.value))) return
    note.value = ''
    // It may lie below the panel's foot; but not while the person is at another of the panel's controls.
    if (tool.fixed && !element.parentElement?.contains(document.activeElement))
      result.scrollIntoView({ block: 'nearest' })
  }

  note.addEventListener('keydown', event => {
    if (event.key === 'Escape') tool.screen?.pane.focus({ preventScroll: true })
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
    event.preventDefault()
    run()
  })

  function show() {
    // A disabled control drops the keyboard. In the text, Enter hears the sentence and the arrows go on.
    if (tool.fixing && element.contains(document.activeElement)) tool.screen?.pane.focus({ preventScroll: true })
    note.disabled = tool.fixing
    button.toggleAttribute('disabled', tool.fixing)
    button.show(tool.fixing)
    who.show(tool.textAi)
    result.show([tool.fixed, A.state.queue.paused])
  }

  return { element, show }
}
