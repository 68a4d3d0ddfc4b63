// Starts the local services with a ready-made account, then the program named after it with their addresses in its
// environment:  tsx app/test/site/run.ts node app/out/start.js
// Accounts and what people make there are kept beside the suite's profile, when QF_USER_DATA_DIR names one.

import { spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { ADA } from './people.ts'
import { startServices } from './services.ts'

const [program, ...args] = process.argv.slice(2)
const profile = process.env.QF_USER_DATA_DIR
if (profile) mkdirSync(profile, { recursive: true })
const keepIn = profile && join(profile, 'local-services.json')
// Saved addresses hold the port: the same one every time, unless another run has it.
const services = await startServices({ port: 47443, keepIn }).catch(() => startServices({ keepIn }))

console.log(`Sign in with  ${ADA.email}  and the password  ${ADA.password}`)
if (program) {
  const child = spawn(program, args, { stdio: 'inherit', env: { ...process.env, ...services.env } })
  const pass = (signal: NodeJS.Signals) => child.kill(signal)
  process.on('SIGINT', pass).on('SIGTERM', pass)
  child.on('exit', code => services.close().then(() => process.exit(code ?? 1)))
  child.on('error', error => {
    console.error(error.message)
    process.exit(1)
  })
} else for (const [name, value] of Object.entries(services.env)) console.log(`${name}=${value}`)
