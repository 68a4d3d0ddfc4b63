// Every screen registers itself when it loads; the frame passes over those that are not there. A new one adds a line
// here and its style sheet to `index.css`.
import './state.ts'
import './pages/signin.ts'
import './pages/home.ts'
import './pages/library.ts'
import './letters.ts'
import { start } from './app.ts'
import { declareCoverFaces } from './cover-faces.ts'
import { QF } from './lib.ts'

Object.assign(globalThis, { QF })
start()
// While the page waits for its first answer.
declareCoverFaces()
