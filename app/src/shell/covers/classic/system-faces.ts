// The computer's own typefaces, for scripts that no cover typeface has. They are asked for by name, the best first: left to
// itself a browser puts a line together from whatever it finds.

import { font } from './faces.ts'

type Pair = readonly [serif: string, sans: string]

const BY_SCRIPT: readonly (readonly [RegExp, Pair])[] = [
  [
    /[\p{Script=Hiragana}\p{Script=Katakana}]/u,
    [
      '"Hiragino Mincho ProN", "Yu Mincho", "Noto Serif CJK JP", "Noto Serif JP"',
      '"Hiragino Sans", "Yu Gothic", "Noto Sans CJK JP", "Noto Sans JP"',
    ],
  ],
  [
    /\p{Script=Hangul}/u,
    [
      '"AppleMyungjo", "Batang", "Noto Serif CJK KR", "Noto Serif KR"',
      '"Apple SD Gothic Neo", "Malgun Gothic", "Noto Sans CJK KR", "Noto Sans KR"',
    ],
  ],
  [
    /\p{Script=Han}/u,
    [
      '"Songti SC", "SimSun", "Noto Serif CJK SC", "Noto Serif SC"',
      '"PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", "Noto Sans SC"',
    ],
  ],
  [
    /\p{Script=Arabic}/u,
    ['"Noto Naskh Arabic", "Geeza Pro", "Sakkal Majalla"', '"Noto Kufi Arabic", "Noto Sans Arabic", "Geeza Pro"'],
  ],
  [/\p{Script=Hebrew}/u, ['"Noto Serif Hebrew", "New Peninim MT", "David"', '"Noto Sans Hebrew", "Arial Hebrew"']],
]

/** Decorative typefaces that stand nearer to a serif than to a plain one. */
const SERIFED = new Set([
  ...['Cinzel Decorative', 'Uncial Antiqua', 'Pirata One', 'Abril Fatface', 'Limelight', 'Special Elite', 'Rye'],
  ...['Metamorphous', 'MedievalSharp', 'Almendra Display', 'New Rocker', 'Grenze Gotisch'],
])

/** The families to take for a text instead of one that lacks its letters, as CSS lists them. */
export function systemFaces(family: string, text: string) {
  const kind = font(family)?.kind
  const serif = kind === 'serif' || kind === 'script' || SERIFED.has(family)
  const pair = BY_SCRIPT.find(([script]) => script.test(text))?.[1]
  return [pair?.[serif ? 0 : 1], serif ? '"Noto Serif", serif' : '"Noto Sans", sans-serif'].filter(Boolean).join(', ')
}
