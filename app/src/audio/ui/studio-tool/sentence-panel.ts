// The side panel for one sentence, and for several.

import { btn, type Child, h, icon, iconBtn } from '../../../shell/kit/elements.ts'
import type { LineStatus } from '../../studio/types.ts'
import { badge, note } from '../kit/controls.ts'
import type { Line } from '../listen/prose.ts'
import { type Edits, editsOf } from './edits.ts'
import { fixBox } from './fix-box.ts'
import { part } from './part.ts'
import { playFromSelection, playLine, playTake } from './playback.ts'
import { howItIsRead, saidBy } from './reading.ts'
import { rerecord } from './recording.ts'
import { clearSelection } from './selection.ts'
import { type Open, selectedLine, selectedLines, tool } from './tool-state.ts'
import { patternOf, STATUS_BADGES, shortened } from './tool-words.ts'

/**
 * Builds the side panel for one selected sentence and for several. Each builder makes its elements
 * once and hands them over as `children`; `show` then passes the current data to the parts, so the
 * same panel can be refreshed without being rebuilt. It has to be called once after building too,
 * since the parts get their data only there. Edits to a sentence go through the object from
 * `editsOf`, new takes through `rerecord`.
 */
export interface Panel {
  children: Child
  show(open: Open): void
}

const closeButton = (title: string) => iconBtn('x', 'Close', clearSelection, { title, class: 'sm' })

/** The text, with the first place of the highlighted words marked. */
function withWordsMarked([text, words]: readonly [string, string]): Child {
  // Without words no pattern is made. For “The old mill” with a match “old” at index 4, the pieces
  // are “The ”, the marked “old” and “ mill”.
  const found = words ? patternOf(words).exec(text) : null
  if (!found) return text
  return [text.slice(0, found.index), h('mark', found[0]), text.slice(found.index + found[0].length)]
}

function findingsOf({ texts, heard }: { texts: string[]; heard?: string }) {
  // Without findings this is false, so what was heard is not shown on its own.
  return texts.length > 0 && note('warn', [texts.map(text => h('p', text)), heard && h('p.dim', `Heard: “${heard}”`)])
}

const NOT_RECORDED: Partial<Record<Line['standing'], string>> = {
  locked: 'It has changed since, and the lock keeps this take. Unlock it to record it with its chapter.',
  'nothing to say': 'There are no words to say in it, so recordings pass it over.',
}

function whyNotRecorded([standing, refused]: readonly [Line['standing'], string | undefined]): Child {
  // These standings explain themselves, so they come before any refusal by the voice.
  if (NOT_RECORDED[standing]) return note('', NOT_RECORDED[standing], { icon: 'lock' })
  // Compared with undefined because a refusal may carry an empty text: the general advice is then
  // shown without the second paragraph.
  if (refused === undefined || standing === 'recorded') return null
  return note('warn', [
    h('p', 'The voice had no sound for it. Change its words or who says it, then record it again.'),
    refused && h('p.dim', refused),
  ])
}

function takeRow(lineId: string, take: Line['takes'][number], edits: Edits) {
  // The same key goes to `playTake` and onto the button as `data-playkey`, and both have to match.
  // It uses `take.i`, as `useTake` does, while the visible name comes from `take.n`, counted from
  // 0: n = 0 reads “Take 1”.
  const key = `take:${lineId}:${take.i}`
  const name = `Take ${take.n + 1}`
  // Only the first finding fits in the row, cut before its first “ (”.
  const [finding] = take.flag
  return h(
    'li',
    iconBtn('play', `Play take ${take.n + 1}`, () => playTake(take.url, key), { class: 'sm', 'data-playkey': key }),
    h(
      'span',
      `${name} · ${take.secs.toFixed(1)} s`,
      take.stale && h('span.dim', ' · older text or voice'),
      finding && h('span.to-check', ` · ${finding.text.split(' (')[0]}`),
    ),
    take.current
      ? h('span.take-current', { role: 'img', 'aria-label': 'In use', title: 'In use' }, icon('check', 'sm'))
      : btn('sm', null, 'Use', () => edits.useTake(take.i), { 'aria-label': `Use take ${take.n + 1}` }),
  )
}

export function sentencePanel(at: Open, first: Line): Panel {
  const { id } = first
  const edits = editsOf(at, id)
  // Renewed by each `show`. The handlers below read it when pressed, so that “Lock” reverses the
  // state last shown and not the one the panel was built with.
  let line = first

  const badges = part(h('div.line-up'), ([status, locked]: [LineStatus, boolean]) => {
    const [word, tone] = STATUS_BADGES[status]
    return [badge(word, tone), locked && badge('Locked', '', 'lock')]
  })
  const written = part(h('p.tool-quote.selectable'), withWordsMarked)
  const said = part(h('small.dim.selectable'), (words?: string) => words && `Said as: “${words}”`)
  const findings = part(h('div'), findingsOf)
  const kept = part(h('div'), whyNotRecorded)
  const actions = part(h('div.line-up'), ([recorded, flagged, speakable]: boolean[]) => [
    recorded && btn('', 'play', 'Play', () => playLine(id)),
    speakable && btn('primary', 'mic', recorded ? 'Re-record' : 'Record', () => rerecord([id])),
    flagged && btn('', null, 'Sounds fine', edits.okay),
  ])
  const fix = fixBox(1)
  // Takes a function and not the line itself, because `line` is replaced while this element lives
  // on.
  const speaker = saidBy(edits, () => line)
  const takes = part(h('section.tool-section'), (all: Line['takes']) => {
    // Reversed, so the last take in the list comes first. The section stays empty for a single
    // take, as there is nothing to choose between.
    const rows = all.map(take => takeRow(id, take, edits)).reverse()
    return all.length > 1 && [h('h2', 'Takes'), h('ul.tool-takes', rows)]
  })
  const reading = howItIsRead(edits)
  const more = part(h('div.line-up'), ([locked, recorded, sample]: boolean[]) => [
    btn('sm', 'pencil', 'Edit the text', () => edits.editText(line)),
    btn('sm', locked ? 'lock-open' : 'lock', locked ? 'Unlock' : 'Lock this take', () => edits.lock(!line.locked)),
    btn('sm', 'separator-horizontal', 'Scene break before', () => edits.toggleScene(line)),
    recorded &&
      btn(
        'sm',
        sample ? 'check' : 'store',
        sample ? 'The retail sample starts here' : 'Start the retail sample here',
        () => edits.toggleSample(line),
        {
          title:
            'Stores play up to 5 minutes from here as the audiobook’s sample (Export › Files for audiobook stores)',
        },
      ),
  ])
  const closing =
    'Changes mark the sentence “changed”; press Re-record to hear them. Re-record gives a fresh take; the old ones stay under Takes.'

  return {
    children: [
      h('div.tool-panel-head', badges, closeButton('Close')),
      h('div.stack.close', written, said),
      findings,
      kept,
      actions,
      fix.element,
      speaker.element,
      takes,
      reading.element,
      h('div.tool-section', more, h('small.dim', closing)),
    ],
    show({ book }) {
      // Looked up again because a reload can bring new line objects; the last known line stands in
      // if the lookup finds none.
      line = selectedLine() ?? line
      const { take, status, locked } = line
      badges.show([status, locked])
      written.show([line.text, tool.selection.words])
      // `say` wins over `spoken` when both are there.
      said.show(line.say || line.spoken)
      findings.show({ texts: take?.flag.map(({ text }) => text) ?? [], heard: take?.heard })
      kept.show([line.standing, line.refused])
      actions.show([!!take, status === 'flagged', line.standing !== 'nothing to say'])
      fix.element.hidden = !take
      fix.show()
      speaker.show(line, book)
      takes.show(line.takes)
      reading.show(line, book)
      // The values are unpacked by position, so their order has to match `more` above: locked,
      // recorded, sample.
      more.show([locked, !!take, edits.startsSample()])
    },
  }
}

export function severalPanel(): Panel {
  const count = part(h('div.line-up'), (sentences: number) => badge(`${sentences} sentences`))
  const written = part(
    h('p.tool-quote.long.selectable', { tabindex: 0, role: 'group', 'aria-label': 'The selected sentences' }),
    withWordsMarked,
  )
  const actions = part(h('div.line-up'), ({ ids, recorded }: { ids: string[]; recorded: boolean }) => [
    recorded && btn('', 'play', 'Play from here', playFromSelection),
    btn('', 'mic', `Re-record all ${ids.length}`, () => rerecord(ids)),
  ])
  // The number is fixed at building time. That holds because `sidePanel` builds a new panel when
  // the selected ids change.
  const fix = fixBox(tool.selection.ids.length)
  const none = h('p.dim', 'None of these are recorded yet.')

  return {
    children: [h('div.tool-panel-head', count, closeButton('Close (Esc)')), written, actions, fix.element, none],
    show() {
      // Ids that have left the chapter are dropped here, so the count and the re-record request
      // cover just the sentences still in it.
      const lines = selectedLines()
      // One recorded sentence is enough to offer playing and the fix box.
      const recorded = lines.some(({ take }) => take)
      count.show(lines.length)
      // The words are looked for in the shortened text, so a match that was cut away gets no mark.
      written.show([shortened(lines.map(({ text }) => text).join(' '), 900, 897), tool.selection.words])
      actions.show({ ids: lines.map(({ id }) => id), recorded })
      fix.element.hidden = !recorded
      none.hidden = recorded
      fix.show()
    },
  }
}
