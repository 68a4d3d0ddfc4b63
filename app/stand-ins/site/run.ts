// Starts the local services with a ready-made account, then the program named after it with their addresses in its
// environment:  tsx app/stand-ins/site/run.ts node app/out/start.js
// Accounts and what people make there are kept beside the suite's profile.

import { spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { folderOf } from '../../src/desktop/chromium/folders.ts'
import { PRODUCT } from '../../src/main/core/config.ts'
import { ADA } from './people.ts'
import { startServices } from './services.ts'

const [program, ...args] = process.argv.slice(2)
const profile = process.env.QF_USER_DATA_DIR || join(folderOf('appData'), PRODUCT)
mkdirSync(profile, { recursive: true })
const keepIn = join(profile, 'local-services.json')
// Saved addresses hold the port: the same one every time, unless another run has it.
const services = await startServices({ port: 47443, keepIn }).catch(() => startServices({ keepIn }))

console.log(`Sign in with  ${ADA.email}  and the password  ${ADA.password}`)
if (program) {
  const child = spawn(program, args, { stdio: 'inherit', env: { ...process.env, ...services.env } })
  // Ctrl+C reaches the program by itself; the services wait until it has quit.
  process.on('SIGINT', () => {})
  process.on('SIGTERM', () => child.kill('SIGTERM'))
  child.on('exit', code => services.close().then(() => process.exit(code ?? 1)))
  child.on('error', error => {
    console.error(error.message)
    process.exit(1)
  })
} else for (const [name, value] of Object.entries(services.env)) console.log(`${name}=${value}`)
