// The kit as `QF.pubUi` offers it. The sections import what they need from its files. Classes without a builder
// (`pub-note`, `pub-buttons`) are in kit.css.

import { chips } from './chips.ts'
import { draft, needWriter } from './draft.ts'
import { copyRow, field, group, row, select, toggle } from './fields.ts'
import { money, when } from './figures.ts'
import { makeButton, savedToast } from './files.ts'

export const pubUi = {
  group,
  row,
  field,
  select,
  toggle,
  copyRow,
  needWriter,
  draft,
  chips,
  when,
  money,
  savedToast,
  makeButton,
}
