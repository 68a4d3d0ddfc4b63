// A suite that dies without warning in the middle of a backup.

import { rmSync } from 'node:fs'
import { testBackup } from './backup.fixture.ts'

const { ask, keepIn, drive, profile, whenDoing } = testBackup(process.argv[2])
keepIn(drive)
rmSync(profile, { recursive: true })
whenDoing('Copying', () => process.kill(process.pid, 'SIGKILL'))
await ask('backup.run')
