import { describe, expect, test } from 'vitest'
import type { Line } from '../../book/project/records.ts'
import { type FlowOptions, type FlowSpec, flows, groups, LIMITS, partsOf, steadyReply } from './flow.ts'

interface Said extends FlowSpec {
  para: number
  kind?: Line['kind']
  by?: string
}

const say = (para: number, spoken: string, more: Partial<Said> = {}): Said => ({ para, spoken, voice: 'v', ...more })

/** The windows as text: context in brackets, sentences joined by "+". */
function windows(said: Said[], options: FlowOptions = {}, recorded = said.map((_, n) => n)) {
  const lines = said.map(({ para, spoken, kind = 'narration', by = 'narrator' }, n) => ({
    id: `l${n}`,
    refs: [{ para, seg: n }],
    kind,
    voice: by,
    text: spoken,
    spoken,
  }))
  const specOf = (line: { id: string }) => said[Number(line.id.slice(1))]
  const items = recorded.map(n => ({ line: lines[n], spec: said[n] }))
  return groups(lines, items.reverse(), { specOf, ...options }).map(window => {
    const parts = partsOf(window, ({ line }) => `${line.id}.wav`)
    expect(flows(window)).toBe(parts.length > 1)
    expect(parts.every(({ id, out }) => (id === null) === (out === null))).toBe(true)
    const text = parts.map(part => (part.out ? part.text : `[${part.text}]`)).join('+')
    return steadyReply(window) ? `reply ${text}` : text
  })
}

describe('sentences spoken together', () => {
  const five = ['One.', 'Two.', 'Three.', 'Four.', 'Five.'].map(text => say(0, text))

  test.each<[string, Said[], FlowOptions, number[] | undefined, string[]]>([
    [
      'the fifth sentence opens a window of its own',
      five,
      LIMITS.kokoro!,
      undefined,
      ['One.+Two.+Three.+Four.', '[Four.]+Five.'],
    ],
    ['Qwen reads three at a time', five, LIMITS.qwen!, undefined, ['One.+Two.+Three.', '[Three.]+Four.+Five.']],
    [
      'a passage has a length',
      [say(0, 'a'.repeat(200)), say(0, 'b'.repeat(180))],
      {},
      undefined,
      ['a'.repeat(200), `[${'a'.repeat(200)}]+${'b'.repeat(180)}`],
    ],
    [
      'a fitting one is one window',
      [say(0, 'a'.repeat(200)), say(0, 'b'.repeat(179))],
      {},
      undefined,
      [`${'a'.repeat(200)}+${'b'.repeat(179)}`],
    ],
    ['the middle sentence has both neighbours', five.slice(0, 3), {}, [1], ['[One.]+Two.+[Three.]']],
    ['none after when told so', five.slice(0, 3), { after: false }, [1], ['[One.]+Two.']],
    ['no context when told so', five, { context: false }, [1], ['Two.']],
    ['no context without specs', five, { specOf: undefined }, [1], ['Two.']],
    ['paragraphs stay apart', [say(0, 'One.'), say(1, 'Two.')], {}, undefined, ['One.', 'Two.']],
    ['so do speeds', [say(0, 'One.'), say(0, 'Two.', { speed: 1.1 })], {}, undefined, ['One.', 'Two.']],
    [
      'a hair of speed does not count',
      [say(0, 'One.'), say(0, 'Two.', { speed: 1.001 })],
      {},
      undefined,
      ['One.+Two.'],
    ],
    ['so do notes', [say(0, 'One.'), say(0, 'Two.', { style: { instruct: 'sad' } })], {}, undefined, ['One.', 'Two.']],
    ['long sentences are no context', [say(0, `${'a'.repeat(220)}.`), say(0, 'Two.')], {}, [1], ['Two.']],
    ['shorter ones are', [say(0, 'a'.repeat(220)), say(0, 'Two.')], {}, [1], [`[${'a'.repeat(220)}]+Two.`]],
    ['marks alone are no context', [say(0, '…'), say(0, 'Two.')], {}, [1], ['Two.']],
  ])('%s', (_, said, options, recorded, found) => expect(windows(said, options, recorded)).toEqual(found))

  test('an answer is spoken after the line it answers', () => {
    const talk = [say(0, '“Now?”', { kind: 'quote', by: 'anna', voice: 'a' }), say(1, 'He nodded.')]
    expect(windows(talk, { reply: true }, [1])).toEqual(['reply [“Now?”]+He nodded.'])
    expect(windows(talk, {}, [1])).toEqual(['He nodded.'])
    expect(windows([talk[0], say(2, 'He nodded.')], { reply: true }, [1])).toEqual(['He nodded.'])
  })
})
