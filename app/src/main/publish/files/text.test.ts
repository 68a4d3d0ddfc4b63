import { describe, expect, test } from 'vitest'
import { cleanText } from '../../../audio/book/cleanup/clean.ts'
import { splitParagraphs } from '../../../audio/book/speech/segment.ts'
import { escapeXml } from '../../../common/text.ts'
import { blocks, countWords, langTag, leadIn, plain, type Run, runs, textChapters } from './text.ts'

/** Runs in short: `i:` italic, `b:` bold, `^` small capitals. */
const short = (all: Run[]) => all.map(run => (run.sc ? '^' : '') + (run.b ? 'b:' : run.i ? 'i:' : '') + run.t)

test.each([
  ['a *word* and _more_', ['a ', 'i:word', ' and ', 'i:more']],
  ['**a _b_ c** d', ['b:a _b_ c', ' d']],
  ['***all*** of it', ['b:all', ' of it']],
  ['snake_case and 5*3*4', ['snake_case and 5*3*4']],
  ['*word*s stay', ['*word*s stay']],
  ['“*Really*?”', ['“', 'i:Really', '?”']],
  ['* not this * nor ** this **', ['* not this * nor ** this **']],
  ['What the f**k? F*** off, you f***ing a**!', ['What the f**k? F*** off, you f***ing a**!']],
  ['*What the f**k?* **No s**t, f**k!**', ['i:What the f**k?', ' ', 'b:No s**t, f**k!']],
  ['A private sign \ue001 stays', ['A private sign \ue001 stays']],
  ['T**he ferry** and un**believ**able', ['T', 'b:he ferry', ' and un', 'b:believ', 'able']],
  ['open **bold and *italic*', ['open **bold and ', 'i:italic']],
])('%s', (text, expected) => expect(short(runs(text))).toEqual(expected))

test('blocks: breaks part scenes, never begin or end a text, and never stand twice', () => {
  const shape = (text: string) =>
    blocks(text).map(block =>
      block.type === 'break' ? '#' : (block.first ? '>' : '') + block.runs.map(r => r.t).join(''),
    )
  expect(shape('***\r\n\r\nOne\r\nline.\r\n \r\nTwo.\n* * *\n---\nThree.\n\n⁂\n')).toEqual([
    '>One line.',
    'Two.',
    '#',
    '>Three.',
  ])
  expect(shape('A\n\n* * * * *\n* * * *\n\n####\n\n* * * * so it goes\n\nB')).toEqual([
    '>A',
    '#',
    '>####',
    '* * * * so it goes',
    'B',
  ])
  expect(shape('« Oui\u00a0! »  dit')).toEqual(['>« Oui\u00a0! » dit'])
  expect(shape('一\n\n＊　＊　＊\n\n二')).toEqual(['>一', '#', '>二'])
  expect(shape('　「待って！　行くの？」')).toEqual(['>「待って！　行くの？」'])
  expect(plain('*A*\n\n#\n\nB')).toBe('A\n\n* * *\n\nB')
})

test('a line with a no-break space is a gap, but not where there is one between all paragraphs of prose', () => {
  const gaps = (...some: string[]) => blocks(some.join('\n\n')).map(block => block.type === 'p' && !!block.apart)
  expect(gaps('The boats\nwere in.', '\u00a0', 'Nobody waved.', 'Nobody spoke.')).toEqual([false, true, false])
  expect(gaps('The boats were in.', '\u00a0', 'Nobody waved.', '\u00a0', 'Nobody spoke.')).toEqual([
    false,
    false,
    false,
  ])
  expect(gaps('Mud', '\u00a0', 'and the moon', '\u00a0', 'and a shoe')).toEqual([false, true, true])
})

describe('lines as they were meant', () => {
  const LONG = 'The boat went out before it was light. Nobody on the quay waved, and nobody spoke of it. '
    .repeat(3)
    .trim()
  const PASTED = [LONG, '“Go,” said Mam.', LONG, '“I will.”', LONG, LONG, '“Then go.”', LONG, LONG]
  const wrapped = (text: string) => text.replace(/(.{60,75}) /g, '$1\n')
  const lines = (...some: string[]) => some.join('\n')
  const apart = (...some: string[]) => some.join('\n\n')

  test.each([
    ['pasted from Word', lines(...PASTED), apart(...PASTED)],
    ['its scenes', apart(lines(...PASTED), lines(LONG, LONG)), apart(...PASTED, '* * *', LONG, LONG)],
    [
      'a written break, and room around a letter’s head',
      apart(lines(...PASTED), '14 Quay Street\nPorthmadog', lines(...PASTED), '***', LONG),
      apart(...PASTED, '14 Quay Street', 'Porthmadog', ...PASTED, '* * *', LONG),
    ],
    [
      'room around a verse',
      apart(lines(...PASTED), 'The boats are knocking\none against the other', lines(...PASTED)),
      apart(...PASTED, 'The boats are knocking', 'one against the other', ...PASTED),
    ],
    [
      'in Japanese',
      lines('澪は階段を数えた。六十二段あった。', '「電話は苦手なんです」', '澪は首を振った。'),
      apart('澪は階段を数えた。六十二段あった。', '「電話は苦手なんです」', '澪は首を振った。'),
    ],
    [
      'set in by a wide blank, an afterword too',
      lines('寫完的時候，是凌晨四點', '　　謝謝每一位讀者🎉', '　　林曉彤　二〇二六年冬'),
      apart('寫完的時候，是凌晨四點', '謝謝每一位讀者🎉', '林曉彤　二〇二六年冬'),
    ],
    [
      'set in, and broken at a width',
      lines('　一人の下人が、羅生門の', '下で雨やみを待っていた', '　広い門の下には、誰もいない'),
      apart('一人の下人が、羅生門の下で雨やみを待っていた', '広い門の下には、誰もいない'),
    ],
    [
      'only what is said in turn',
      apart(LONG, lines('“Go,” said Mam.', '“I will.”'), LONG, LONG),
      apart(LONG, '“Go,” said Mam.', '“I will.”', LONG, LONG),
    ],
    [
      'typed on with one Enter below paragraphs apart',
      apart(LONG, LONG, lines(...PASTED)),
      apart(LONG, LONG, ...PASTED),
    ],
    ['one letter’s head', apart(LONG, `Dear Siân,\n${LONG}`, LONG), apart(LONG, `Dear Siân, ${LONG}`, LONG)],
    ['broken at a width', apart(wrapped(LONG), wrapped(LONG)), apart(LONG, LONG)],
    [
      'so short that its first line happens to end a sentence',
      'Siân Prydderch was born in Porthmadog and lives there still.\nShe has two cats.',
      'Siân Prydderch was born in Porthmadog and lives there still. She has two cats.',
    ],
    ['the same with a long line', apart(wrapped(LONG), LONG.replace(' ', '\n')), apart(LONG, LONG)],
    [
      'broken behind a word’s own hyphen',
      'Die Nord-\nOstsee-Fähre, Haus-\nund Hoftür, anti-\nAmerican',
      'Die Nord-Ostsee-Fähre, Haus- und Hoftür, anti-American',
    ],
    ['a sentence a line', apart(...Array(4).fill(LONG.replaceAll('. ', '.\n'))), apart(...Array(4).fill(LONG))],
  ])('%s', (_, typed, meant) => expect(plain(typed)).toBe(meant))

  test('copied out of a page, a chapter is printed in the paragraphs that its narrator reads', () => {
    const said = ['“Who told you?” he said.', 'Nobody had.', '“Then I shall go and look for it, before it is dark.”']
    const chapter = [LONG, ...said, `He said: ${LONG}`, ...said, LONG]
    // A page's words may be cut at its edge.
    const page = chapter
      .flatMap(text => text.match(/\S.{0,59}(?=\s|$)/g)!)
      .join('\n')
      .replaceAll('\nwaved', ' wav-\ned')
    expect(splitParagraphs(cleanText(page).text)).toEqual(chapter)
    expect(plain(page).replaceAll('wav-ed', 'waved')).toBe(apart(...chapter))
  })
})

test.each([
  ['“Run,” she said', ['^“Run,”', ' she said']],
  ['The old man walked slowly home', ['^The old man walked', ' slowly home']],
  ['*It was* a night of rain and wind', ['^i:It was', '^ a night of', ' rain and wind']],
  ['הוא הלך הביתה לאט מאוד', ['הוא הלך הביתה לאט מאוד']],
  ['NASA', ['NASA']],
  ['彼はWi-Fiをオフにした', ['彼はWi-Fiをオフにした']],
])('the lead-in of %s', (text, expected) => expect(short(leadIn(runs(text)))).toEqual(expected))

test.each([
  ['en_GB', 'en-GB'],
  ['EN', 'en'],
  ['zh-Hant-TW', 'zh-Hant-TW'],
  ['es-419', 'es-419'],
  ['de-1996-x', 'de'],
  ['English', 'en'],
  ['', 'en'],
])('the language value %j is %s', (value, tag) => expect(langTag(value)).toBe(tag))

test('text for XML holds only what XML may hold', () => {
  expect(escapeXml('a\u0000\uffff<b> & "c" \ud83d😀\ude00 it’s')).toBe('a&lt;b&gt; &amp; &quot;c&quot; 😀 it’s')
})

test('chapters without text are dropped before they are counted', () => {
  const chapters = [{ title: 'Gone', text: ' \n ' }, { text: 'One two' }, { title: ' ', text: 'three' }]
  expect(textChapters({ chapters }).map(chapter => chapter.label)).toEqual(['Chapter 1', 'Chapter 2'])
  expect(countWords({ chapters })).toBe(3)
})

test('a megabyte of marks or blanks is read within the time a test has', () => {
  for (const piece of ['**a ', '*a ', '_', '\n \n', ' ', '* * ']) {
    const text = piece.repeat(1e6 / piece.length)
    expect(blocks(text).length).toBeLessThanOrEqual(1)
    expect(plain(`x${text}x`)).toMatch(/^x[\s\S]*x$/)
  }
  expect(blocks('It rained.\n'.repeat(2e5))).toHaveLength(2e5)
})
