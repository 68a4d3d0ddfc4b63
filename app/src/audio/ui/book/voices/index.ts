// A book's voices: the Voices step, and the tools Cast and Say it right.
import './cast.ts'
import './say-it-right.ts'
import './voices-tab.ts'
