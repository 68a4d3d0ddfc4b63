// Every screen registers itself when it loads; the frame passes over those that are not there. A new one adds a line
// here and its style sheet to `index.css`.
import './shell-state.ts'
import './pages/signin/signin.ts'
import './pages/home/home.ts'
import './pages/library/library.ts'
import './pages/ai/ai.ts'
import './pages/first-run/first-run.ts'
import './pages/settings/settings.ts'
import './pages/covers/covers.ts'
import './pages/book-check/book-check.ts'
import './pages/share/share.ts'
import './pages/publish/publish.ts'
import './pages/hand-overs/hand-overs.ts'
import './covers/letters.ts'
import { start } from './app.ts'
import { declareCoverFaces } from './covers/cover-faces.ts'
import { QF } from './lib.ts'

Object.assign(globalThis, { QF })
start()
// While the page waits for its first answer.
declareCoverFaces()
