// Starts a built suite, and runs in it the functions that a test sends.

import { pathToFileURL } from 'node:url'

const started = import(pathToFileURL(process.env.QF_BUILT_START).href)

process.on('message', async ({ id, work, args }) => {
  try {
    const { running } = await started
    // Scripts run by tsx name their functions with a helper.
    const run = new Function('__name', `return ${work}`)(made => made)
    process.send({ id, value: await run(running, ...args) })
  } catch (error) {
    process.send({ id, error: error?.stack ?? String(error) })
  }
})

// A test that was cut off leaves no suite behind.
process.on('disconnect', () => process.exit(1))

await started
