// A title that comes out of a backup may be somebody else's, and its record could name any file of this computer as its
// manuscript. Such a file is read only once the person has chosen it here.

import { PersonError } from '../../../common/errors.ts'
import type { Context } from '../../context.ts'

const filesNamed = ({ records }: Context) =>
  new Set(records.all().flatMap(({ id }) => records.read(id)?.manuscript.file || []))

/** Does what brings titles back, and remembers the files that only they name. */
export async function whileTitlesCome<Made>(ctx: Context, work: () => Promise<Made>) {
  const before = filesNamed(ctx)
  try {
    return await work()
  } finally {
    const fresh = [...filesNamed(ctx)].filter(file => !before.has(file))
    const unproven = Object.fromEntries(fresh.map(file => [file, true]))
    ctx.prefs.set({ unchosenManuscripts: { ...ctx.prefs.get('unchosenManuscripts'), ...unproven } })
  }
}

export function noteChosen({ prefs }: Context, file: string) {
  const { [file]: _, ...others } = prefs.get('unchosenManuscripts')
  prefs.set({ unchosenManuscripts: others })
}

/** Throws the person's sentence for a file that they still have to choose. */
export function mustBeChosen({ prefs }: Context, { file, name }: { file: string; name: string }) {
  if (!Object.hasOwn(prefs.get('unchosenManuscripts'), file)) return
  const sentence = `This title came back from a backup, and its words from a file of this computer (${name || 'the file'}). Choose that file once more, so that no other is read.`
  throw new PersonError(sentence, { code: 'no_file' })
}
