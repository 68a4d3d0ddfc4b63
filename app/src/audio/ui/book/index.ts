// A book's frame and the tabs that are part of it. The voice tabs, the Studio tool and Listen register themselves.
import './director/director.ts'
import './export/export.ts'
import './project.ts'
import './recording/check.ts'
import './recording/queue.ts'
