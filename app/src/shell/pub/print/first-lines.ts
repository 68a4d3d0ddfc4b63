// What a manuscript says before its first chapter and no file has, such as a dedication: a press puts a line of it there.

import { h, icon } from '../../kit/elements.ts'
import { note } from '../../kit/rows.ts'
import type { Field } from '../kit/fields.ts'

const MOST = 12

const WORDS =
  'These lines stand before your manuscript’s first chapter, and the files go without them: the title page is made from Details. Press those that belong on the dedication’s page.'

export function firstLines(dedication: Field) {
  const box = h('div.pub-draft', { hidden: true, role: 'group', 'aria-label': 'Left out of the files' })

  function take(line: string, chip: HTMLButtonElement) {
    const typed = dedication.input.value.trimEnd()
    dedication.setValue(typed ? `${typed}\n${line}` : line)
    const next = chip.nextElementSibling ?? chip.previousElementSibling
    if (document.activeElement === chip) (next instanceof HTMLElement ? next : dedication.input).focus()
    chip.remove()
    if (!next) box.hidden = true
  }
  function chipOf(line: string) {
    const chip: HTMLButtonElement = h(
      'button.chip',
      { type: 'button', title: 'Add it to the dedication', onclick: () => take(line, chip) },
      icon('plus', 'sm'),
      h('span', line),
    )
    return chip
  }

  function show(lines: readonly string[]) {
    const more = lines.length - MOST
    box.hidden = !lines.length
    box.replaceChildren(
      note('warn', WORDS),
      h('div.pub-buttons', lines.slice(0, MOST).map(chipOf)),
      ...(more > 0 ? [h('p.pub-note', `And ${more} more. What belongs to the story needs a heading above it.`)] : []),
    )
  }
  return { element: box, show }
}
