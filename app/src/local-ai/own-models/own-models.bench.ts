// Looks through a folder of 2,000 model files as at every start of the suite, first anew and then unchanged.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { gguf, writeModel } from '../../../test/model-files.ts'
import type { CachedInfo } from '../store/own-record.ts'
import { MIB } from '../units.ts'
import { collect, entries } from './own-models.ts'

const dir = mkdtempSync(join(tmpdir(), 'own-'))
try {
  const head = gguf({ 'general.architecture': 'llama', 'llama.context_length': 4096, 'tokenizer.x': 'end' })
  // Spreads the files over 20 subfolders of 100 each; 50 MiB is above the minimum size, so they
  // count as writers.
  for (let n = 0; n < 2000; n++) writeModel(join(dir, `${n % 20}`, `writer-${n}.gguf`), head, 50 * MIB)
  // Shared by both passes: the first starts with it empty, the second with what the first left in
  // it.
  const cache: Record<string, CachedInfo> = {}
  for (const state of ['new', 'unchanged']) {
    const start = performance.now()
    const { models } = entries(collect({ files: [], dirs: [dir], hidden: [] }, cache).items)
    console.log(`${models.length} ${state} files: ${Math.round(performance.now() - start)} ms`)
  }
} finally {
  // Runs even when a pass throws, so the 2,000 files do not stay behind.
  rmSync(dir, { recursive: true })
}
