import { expect, test } from 'vitest'
import { wrong } from './arrows.mjs'

test.each([
  ['main/covers/store.ts', '../sales/sales.ts', false, false],
  ['main/covers/store.ts', '../sales/types.ts', true, true],
  ['main/covers/store.ts', '../core/prefs.ts', false, true],
  ['audio/studio/studio.ts', '../../local-ai/catalog/catalog.ts', false, false],
  ['audio/studio/studio.ts', '../host/host.ts', false, false],
  ['audio/host/boot.ts', '../studio/studio.ts', false, true],
  ['shell/pub-rules/sums.ts', '../kit/elements.ts', false, false],
  ['shell/pages/home/home.ts', '../../../main/context.ts', false, false],
  ['shell/pages/home/home.ts', 'node:fs', false, false],
  ['main/main.ts', '../desktop/chromium/index.ts', true, false],
  ['main/covers/store.ts', './covers.fixture.ts', false, false],
  ['main/covers/store.ts', '../../../stand-ins/model-hub.ts', false, false],
])('%s → %s (types only: %s)', (file, from, isType, allowed) => expect(!wrong(file, from, isType)).toBe(allowed))
