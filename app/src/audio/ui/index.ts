// Every screen hangs its members on `A` when it loads, and reads the others' only when it draws. A new one adds a line
// here and its style sheet to `index.css`.
import './frame/page-state.ts'
import './frame/welcome.ts'
import './voices/index.ts'
import './book/index.ts'
import './book/voices/index.ts'
import './listen/listen.ts'
import './studio-tool/tool.ts'
import './library/library.ts'
import './settings/settings.ts'
import { start } from './frame/start.ts'
import { A } from './kit/lib.ts'

Object.assign(globalThis, { A })
start()
