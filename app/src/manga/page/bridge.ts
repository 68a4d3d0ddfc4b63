// Runs beside the pages of the manga and comic studio, before their own scripts: gives them the suite's look and their
// way to the suite, and draws the suite's own controls into them. A page from anywhere else gets nothing.

import { recordOf, stringOf } from '../../common/values.ts'
import { parsed, takeBack } from '../../write/page.ts'
import { hearLocalAi } from './cards.ts'
import { hearCommands } from './commands.ts'
import { hearOlderPages } from './document-channel.ts'
import { whenReady } from './frame.ts'
import { tell } from './host.ts'
import { guardOwnControls } from './kit.ts'
import { dress } from './look.ts'
import { members } from './members.ts'
import { writeNotes } from './notes.ts'
import { hearSaves } from './saved-notice.ts'
import { takeAiChips } from './site-windows.ts'
import { isSite } from './start.ts'

if (isSite()) {
  const boot = recordOf(desktop.start)
  writeNotes(stringOf(boot.route), stringOf(boot.pageRoute))
  dress({ css: stringOf(boot.css), own: stringOf(boot.own), dark: boot.dark !== false })
  desktop.expose('xtDesktop', members())
  hearOlderPages()
  guardOwnControls()
  takeAiChips()
  hearCommands()
  takeBack(() => tell('xm:go', 'back'))
  hearLocalAi()
  hearSaves()
  parsed(whenReady)
}
