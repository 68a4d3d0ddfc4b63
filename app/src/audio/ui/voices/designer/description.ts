// The description of a voice, and the help with it: the designer knows no people and opens no links.

import { add, btn, type Child, clear, h } from '../../../../shell/kit/elements.ts'
import type { BriefCheck } from '../../../voice/brief.ts'
import { failure, field, note, type Tone, waiting, working } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { cannotKnow, EXAMPLES, PLACEHOLDER, wentBy, withTraits } from './designer-words.ts'
import type { TraitPanel } from './traits.ts'

/** From this many kinds missing, the AI's description is thin too. */
const MANY_MISSING = 3

const makeTakes = () => h('b', 'Make three takes')

const realVoice = () => [
  ' To copy a real person’s voice you need a recording and their permission: Voices › ',
  h('b', 'Use a recording'),
  '.',
]

const checked = (text: string) => A.call('voice.briefCheck', text).catch(() => null)

/** `ai` is null without a text AI. */
export function descriptionBox(first: string, traits: TraitPanel, ai: { label: string } | null) {
  const box = h('textarea', { rows: 3, placeholder: PLACEHOLDER, value: first, autofocus: true })
  const notes = h('div.stack.close.unless-empty', { role: 'status' })
  const describeIt = btn('sm', 'sparkles', 'Describe it for me', describeForMe, {
    title: `${ai?.label || 'Your text AI'} rewrites what you typed as a description of the sound`,
  })
  let warnedOf = ''

  const text = () => box.value.trim()
  const show = (...children: Child[]) => void add(clear(notes), children)
  const say = (tone: Tone, ...words: Child[]) => show(note(tone, words))

  function foldTraits() {
    const sentence = traits.takeSentence()
    if (sentence) box.value = withTraits(text(), sentence)
    return text()
  }

  async function rewrite(request: string, extra: Child) {
    const brief = await A.call('voice.brief', request, traits.gender())
    box.value = brief.description
    const missing = (await checked(brief.description))?.missing ?? []
    say(
      brief.unsure ? 'warn' : '',
      `Here’s that as a description of the sound${wentBy(brief)}. The designer makes a new voice of this kind, not a copy of anyone. Edit anything, then press `,
      makeTakes(),
      '.',
      extra && h('p', extra),
      brief.unsure &&
        h('p', h('b', 'The AI doesn’t know that voice well'), ', so add what you hear with the buttons below.'),
    )
    if (brief.unsure || missing.length >= MANY_MISSING) traits.open(missing)
  }

  async function askAi(request: string, why?: Child, extra?: Child) {
    if (describeIt.disabled) return
    show(why, waiting(`${ai?.label || 'The text AI'} is turning that into a description of the sound…`))
    await working(describeIt, () => rewrite(request, extra), 'Describing…').catch(error => {
      show(failure(error))
      traits.open()
    })
  }

  function describeForMe() {
    const request = foldTraits()
    if (request) return void askAi(request)
    say('', 'Type something first: who they are, or what they sound like.')
    box.focus()
  }

  function refuseUnknown(request: string, check: BriefCheck) {
    if (ai) return void askAi(request, note('', [`${cannotKnow(check)}.`, realVoice()]), realVoice())
    box.value = check.clean
    say(
      'warn',
      `${cannotKnow(check)}: it only understands how a voice sounds. Describe what you hear in their narration, or pick it below. (With a text AI in Settings › Text AI, the app can write this for you.)`,
      realVoice(),
    )
    traits.open(check.missing)
  }

  function warnVague(request: string, { missing }: BriefCheck) {
    warnedOf = request
    say(
      'warn',
      `That’s not much to go on, so the takes will be a lucky dip. Add ${missing.slice(0, 3).join(', ')} below`,
      ai && [' or press ', h('b', 'Describe it for me')],
      ', or press ',
      makeTakes(),
      ' again to try anyway.',
    )
    traits.open(missing)
  }

  /** The description when the designer can work with it; otherwise '', and a note says what it needs. */
  async function approved() {
    const request = foldTraits()
    if (!request) {
      say('', 'Describe the voice first, or pick how it sounds below.')
      traits.open()
      return ''
    }
    const check = await checked(request)
    if (check?.need === 'name' || check?.need === 'link') refuseUnknown(request, check)
    else if (check?.need === 'vague' && request !== warnedOf) warnVague(request, check)
    else {
      show()
      return request
    }
    notes.scrollIntoView({ block: 'nearest' })
    return ''
  }

  function example([name, description]: (typeof EXAMPLES)[number]) {
    const onclick = () => {
      box.value = description
      show()
    }
    return h('button.chip', { type: 'button', onclick }, name)
  }

  return {
    element: h(
      'div.stack.close',
      field('Description', box),
      h('div.line-up.examples', EXAMPLES.map(example), ai && describeIt),
      notes,
    ),
    box,
    text,
    approved,
  }
}
