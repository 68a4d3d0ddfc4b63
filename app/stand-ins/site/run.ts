// Starts the stand-ins, then the program named after it with all it needs to find them in its environment:
//   tsx app/stand-ins/site/run.ts [--real] node app/out/start.js
// With --real only the maker's services stand in, and the suite has a profile of its own. Accounts and what people make
// on the site are kept in the profile.

import { spawn } from 'node:child_process'
import { join, resolve } from 'node:path'
import { messageOf } from '../../src/common/errors.ts'
import { folderOf } from '../../src/desktop/chromium/folders.ts'
import { ENGINE_BUILD } from '../../src/local-ai/catalog/catalog-rules.ts'
import {
  DRAWING,
  type EngineProgram,
  engineRoots,
  exeName,
  findEngines,
  variantsFor,
  WRITING,
} from '../../src/local-ai/programs/engine-builds.ts'
import { PRODUCT } from '../../src/main/core/config.ts'
import { makeProfile, startWorld } from '../world.ts'
import { LIST_PATH } from './model-list.ts'
import { ADA } from './people.ts'
import { type Options, startServices } from './services.ts'

/** Saved addresses hold the port: the same one every time, unless another run has it. */
const PORTS = { standIns: 47443, real: 47444 }

async function withStandIns(profile: string, options: Options) {
  const { env, services, close } = await startWorld(profile, options)
  const says = [
    'Stand-ins: the accounts service, the studio site, the model hub and its models, both engines, the voices.',
    'Real: only what you use with a key or an address of your own. For real models and voices: npm start -- --real',
  ]
  return { env, services, close, says }
}

function engineLine(program: EngineProgram) {
  const [build] = findEngines(program)
  if (build) return `The ${program.what} engine: ${build.exe}`
  const variants = variantsFor(program)
  if (!variants.length) return `There is no ${program.what} engine for this kind of computer.`
  const place = join(engineRoots(program)[0], `<${variants.join(' or ')}>`, exeName(program))
  const least = program === WRITING ? ` (build ${ENGINE_BUILD} or newer)` : ''
  return `No ${program.what} engine yet${least}: it goes in ${place}`
}

async function forReal(profile: string, options: Options) {
  makeProfile(profile)
  const services = await startServices(options)
  const { env, close, troubles } = services
  // The stand-in models are no use to real engines.
  troubles.push({ path: LIST_PATH, how: { status: 404 } })
  const says = [
    'Stand-ins: the accounts service and the studio site.',
    'Real: the model hub and its models, both engines, the voice pack and its voices, online services.',
    engineLine(WRITING),
    engineLine(DRAWING),
  ]
  return { env: { ...env, QF_USER_DATA_DIR: profile }, services, close, says }
}

const given = process.argv.slice(2)
const real = given.includes('--real')
const [program, ...args] = given.filter(word => word !== '--real')
const usual = resolve(process.env.QF_USER_DATA_DIR || join(folderOf('appData'), PRODUCT))
const profile = real ? `${usual} (real)` : usual
const start = real ? forReal : withStandIns
const keepIn = join(profile, 'local-services.json')
const { env, services, close, says } = await start(profile, { port: real ? PORTS.real : PORTS.standIns, keepIn })
  .catch(() => start(profile, { keepIn }))
  .catch(error => {
    console.error(`The suite can’t keep its files in ${profile} (${messageOf(error)}).`)
    console.error('Make room there and see that you may write in it, or name another folder with QF_USER_DATA_DIR.')
    process.exit(1)
  })

console.log([...says, `Profile: ${profile}`].join('\n'))
console.log(`Sign in with  ${ADA.email}  and the password  ${services.people.byEmail(ADA.email)?.password}`)
if (program) {
  const child = spawn(program, args, { stdio: 'inherit', env: { ...process.env, ...env } })
  // Ctrl+C and a terminal that is closed reach the program by themselves; the stand-ins wait until it has quit.
  for (const signal of ['SIGINT', 'SIGHUP'] as const) process.on(signal, () => {})
  process.on('SIGTERM', () => child.kill('SIGTERM'))
  child.on('exit', (code, signal) => {
    if (signal === 'SIGKILL')
      console.error('Quillane Forge was killed, perhaps for want of memory. Start it again: what was saved is there.')
    void close().then(() => process.exit(code ?? 1))
  })
  child.on('error', error => {
    console.error(error.message)
    void close().then(() => process.exit(1))
  })
} else for (const [name, value] of Object.entries(env)) console.log(`${name}=${value}`)
