/*
 * Pins each stage that turns a chapter's text into lines for voices: paragraphs, sentences,
 * quotes, segments with their sentence ends, and lines joined when short. Tables test the stages
 * one by one, then buildLines runs them together with and without a speaker. Further tests check
 * that joining restores the text as it was written, and that long runs of a single mark or word do
 * not make the patterns slow.
 */
import { describe, expect, test } from 'vitest'
import {
  buildLines,
  type CutLine,
  isHeading,
  mergeShort,
  quoteParts,
  segmentsOf,
  splitParagraphs,
  splitSentences,
  words,
} from './segment.ts'

/**
 * Voice and kind stand before the text, so a line with the right words but the wrong reader fails
 * too.
 */
const texts = (lines: CutLine[]) => lines.map(line => `${line.voice}/${line.kind}: ${line.text}`)
/**
 * Gives every quote to vane. With no names option beside it, buildLines also leaves out any label
 * before a speech.
 */
const speakerOf = () => 'vane'

// The number is how many sentences come out. Many cases are pairs in which the same ending closes
// a sentence or does not, depending on its surroundings: “3. April” holds together in a German
// sentence, while “the 12. April came late” is cut in two. A change that mends one case can easily
// break its partner.
test.each([
  ['Mr. Holmes said so.', 1],
  ['The U.S. Army came.', 1],
  ['See vol. 2 for more.', 1],
  ['It fell in c. AD 79. Nobody knew.', 2],
  ['He said no. Then he left.', 2],
  ['II. Eddystone', 1],
  ['Wait… what? “No!” he cried. (Yes.) Then silence', 4],
  ['Er kam am 12. Juni, z. B. mit Hr. Vane, seit dem 3. April.', 1],
  ['Es war im Jahr 40 v. Chr. in Rom.', 1],
  ['Vino el Lic. Vane con la Sra. Hale.', 1],
  ['It was the 12. April came late.', 2],
  ['Im 19. Jahrhundert, am 3. April, wohnte der Abbé des 18. Jahrhunderts im 2. Stock.', 1],
  ['Er kam am 3. Dann ging er.', 2],
  ['Дом А. С. Пушкина стоял на ул. Ленина в г. Твери.', 1],
  ['Это было в 1905 г. Он уехал.', 2],
  ['Он жил в д. Ивановка, шил и т. д. Потом уехал.', 2],
  ['Vide il sig. Rinaldi e il prof. Neri. Poi uscì.', 2],
  ['Han satte sig. Anna gick.', 2],
  ['Falou com o dr. Serrand, com Dña. Rosa e o Ing. Vane.', 1],
  ['Stał przed św. Józefem o godz. 17.', 1],
  ['Kosztuje 5 zł. Potem wyszedł w 1998 r. Anna została.', 3],
  ['Vino de EE. UU. en el s. XIX.', 1],
  ['Lo digo por Vd. Luego me fui.', 2],
  ['Hm. He watched TV. Then he left.', 3],
  ['Mhm. Tsk. He lived on Elm Rd. The house was old.', 4],
  ['In came Detective Ng. He stood there.', 2],
  ['Zlomil si krk. Prišiel vŕch. Izašao je u vrt. Ana je ostala.', 4],
  ['Gəldi mən. Sən getdin.', 2],
  ['Ο κ. Παπάς ήρθε. Έφυγε.', 2],
  ['كان جميلًا جدًا. ثم ذهب.', 2],
  ['', 0],
])('%s', (text, count) => {
  const sentences = splitSentences(text)
  expect(sentences).toHaveLength(count)
  // The sentences lose just the single blank between them, so joining with one must give the text
  // back; the empty text gives no sentences and joins to nothing.
  expect(sentences.join(' ')).toBe(text)
})

test('the mark that opens a speech stays with it', () => {
  // No blank parts these sentences, so the cut has to fall before 「 and after 」, not right after
  // the full stop inside.
  expect(splitSentences('彼は言った。「行くぞ。」そして出た。')).toEqual([
    '彼は言った。',
    '「行くぞ。」',
    'そして出た。',
  ])
})

test('long texts are cut as short ones are', () => {
  // The unit ends with a blank so that its copies join like sentences. At some 17,000 characters,
  // a cut that depended on the distance from the start would differ from the unit's own.
  const unit = 'Mr. Hale counted 1. 2. 3. and stopped. “Go!” he cried. It was no. 7 again, e.g. yours. '
  expect(splitSentences(unit.repeat(200))).toEqual(Array(200).fill(splitSentences(unit)).flat())
})

// Line breaks mean different things here. Four short lines that begin with a capital, a digit or a
// bullet are a list and stay apart, while two such lines are too few and join. In the wrapped
// Japanese case the longest line has 24 characters, so lines from 22 up count as broken at the
// width and join without a blank; the 9 characters of “てしまうんだから。” fall short, but the open 「 still
// joins them to the next line, with a blank. Chinese verse without full stops keeps its lines.
test.each([
  ['One line.\r\nAnother line.\rA third line\u00a0here.', ['One line.', 'Another line.', 'A third line here.']],
  ['A wrapped\nparagraph  with\ttabs.\n \n\nThe next.', ['A wrapped paragraph with tabs.', 'The next.']],
  ['Harlow\nVane\n• A guard\n1 dog\n\nHarlow\nVane', ['Harlow', 'Vane', '• A guard', '1 dog', 'Harlow Vane']],
  [
    '　澪は階段を数えた。六十二段あった。\n「起きて！　朝よ」\n　澪は言った。航は答えない。\n\n　夜になった。灯りがついた。\n「行く」\n「うん」\n　二人は出た。雨だった。\n　誰もいない。',
    [
      '澪は階段を数えた。六十二段あった。',
      '「起きて！　朝よ」',
      '澪は言った。航は答えない。',
      '夜になった。灯りがついた。',
      '「行く」',
      '「うん」',
      '二人は出た。雨だった。',
      '誰もいない。',
    ],
  ],
  [
    '　澪は六十二段ある灯台の階段を、一つずつ声に出し\nて数えた。\n「もう行かなくちゃ、だってあの船は朝になったら出\nてしまうんだから。\nまたね」',
    [
      '澪は六十二段ある灯台の階段を、一つずつ声に出して数えた。',
      '「もう行かなくちゃ、だってあの船は朝になったら出てしまうんだから。 またね」',
    ],
  ],
  ['役割：主人公\n名前：澪', ['役割：主人公', '名前：澪']],
  [
    '我曾经在那个夏天的夜里见过你一次\n那时候你还不知道我的名字叫什么',
    ['我曾经在那个夏天的夜里见过你一次', '那时候你还不知道我的名字叫什么'],
  ],
  [' \n \n', []],
])('paragraphs of %j', (text, paragraphs) => expect(splitParagraphs(text)).toEqual(paragraphs))

test.each([
  ['He was 6\'2" tall.', [[-1, 'He was 6\'2" tall.']]],
  [
    'A 9" pipe, "he said".',
    [
      [-1, 'A 9" pipe,'],
      [0, '"he said"'],
      [-1, '.'],
    ],
  ],
  ['“I never', [[0, '“I never']]],
  [
    '‘Don’t go,’ she said.',
    [
      [0, '‘Don’t go,’'],
      [-1, 'she said.'],
    ],
  ],
  [
    'She wore a ‘plain’ dress from the ’90s. ‘It’s from the ’60s,’ he said.',
    [
      [-1, 'She wore a'],
      [0, '‘plain’'],
      [-1, 'dress from the ’90s.'],
      [1, '‘It’s from the ’60s,’'],
      [-1, 'he said.'],
    ],
  ],
  [
    'She’s here—‘now’ or «nunca» or „nie“',
    [
      [-1, 'She’s here—'],
      [0, '‘now’'],
      [-1, 'or'],
      [1, '«nunca»'],
      [-1, 'or'],
      [2, '„nie“'],
    ],
  ],
  [
    '‘I’m goin’ to th’ boys’ room,’ he said. The ‘experts’ had left the dogs’ home.',
    [
      [0, '‘I’m goin’ to th’ boys’ room,’'],
      [-1, 'he said. The'],
      [1, '‘experts’'],
      [-1, 'had left the dogs’ home.'],
    ],
  ],
  [
    '»Ja«, sagte er. »Und Sie?«',
    [
      [0, '»Ja«'],
      [-1, ', sagte er.'],
      [1, '»Und Sie?«'],
    ],
  ],
  [
    '「『塩』だよ」と彼は言った。「“塩”さ」',
    [
      [0, '「『塩』だよ」'],
      [-1, 'と彼は言った。'],
      [1, '「“塩”さ」'],
    ],
  ],
  ['“他说「好」。”', [[0, '“他说「好」。”']]],
  [
    '『海上』里有一句话，他念：“风停了。”',
    [
      [-1, '『海上』里有一句话，他念：'],
      [0, '“风停了。”'],
    ],
  ],
  ['「소금 등대」라는 책이 있었다.', [[-1, '「소금 등대」라는 책이 있었다.']]],
  ['「爸爸寫過“燈塔”兩個字。」', [[0, '「爸爸寫過“燈塔”兩個字。」']]],
  ...[
    ['”', '”'],
    ['»', '»'],
    ['„', '"'],
    ['״', '״'],
  ].map(([opens, closes]): [string, [number, string][]] => [
    `${opens}Hej${closes}, sade han. ${opens}Vi går${closes}`,
    [
      [0, `${opens}Hej${closes}`],
      [-1, ', sade han.'],
      [1, `${opens}Vi går${closes}`],
    ],
  ]),
  [
    '„Er hat "Nein" gesagt“, rief er.',
    [
      [0, '„Er hat "Nein" gesagt“'],
      [-1, ', rief er.'],
    ],
  ],
  [
    '„Er hat 27" und "1984" hier“, rief er.',
    [
      [0, '„Er hat 27" und "1984" hier“'],
      [-1, ', rief er.'],
    ],
  ],
  [
    '그는 ‘책임’이라는 말을 싫어했다.',
    [
      [-1, '그는'],
      [0, '‘책임’'],
      [-1, '이라는 말을 싫어했다.'],
    ],
  ],
  ['Hij kwam ‘s avonds.', [[-1, 'Hij kwam ‘s avonds.']]],
  [
    'ד"ר כהן קרא ב"הארץ" על צה"ל ודו"חות.',
    [
      [-1, 'ד"ר כהן קרא ב'],
      [0, '"הארץ"'],
      [-1, 'על צה"ל ודו"חות.'],
    ],
  ],
  ['Je suis là, dit-il... »', [[-1, 'Je suis là, dit-il... »']]],
  ['A private sign \ue000 stays, 8" wide.', [[-1, 'A private sign \ue000 stays, 8" wide.']]],
])('quotes of %s', (text, parts) => expect(quoteParts(text).map(part => [part.q, part.text])).toEqual(parts))

// One flag for each sentence. “Stop!” is left open before a small “he” and closed before “He”;
// “Now,” has no closing mark of a sentence, so the tag after it belongs to the same one. The last
// sentence always ends.
test.each([
  ['“Stop!” he cried.', [false, true]],
  ['“Stop!” He ran.', [true, true]],
  ['“Go. Now,” he said. “Please.”', [true, false, true, true]],
])('sentence ends of %s', (text, ends) => expect(segmentsOf(text).map(segment => segment.end)).toEqual(ends))

describe('lines', () => {
  // The second column is the narrator reading alone, the third a cast. Alone, a label is read
  // aloud and joined to its speech; with a speaker it is dropped. “, preguntó” is short but stays
  // alone, because its neighbour has another voice.
  test.each([
    [
      '“Wedlock suits you,” he remarked.',
      ['narrator/mixed: “Wedlock suits you,” he remarked.'],
      ['vane/quote: “Wedlock suits you,”', 'narrator/narration: he remarked.'],
    ],
    ['Lady Bracknell: “Never.”', ['narrator/mixed: Lady Bracknell: “Never.”'], ['vane/quote: “Never.”']],
    [
      '«Hola», preguntó',
      ['narrator/mixed: «Hola», preguntó'],
      ['vane/quote: «Hola»', 'narrator/narration: , preguntó'],
    ],
    [
      'Boom! The roof of the old mill came down upon them all.',
      ['narrator/narration: Boom! The roof of the old mill came down upon them all.'],
      ['narrator/narration: Boom! The roof of the old mill came down upon them all.'],
    ],
    ['Boom!', ['narrator/narration: Boom!'], ['narrator/narration: Boom!']],
  ])('%s', (text, alone, cast) => {
    expect(texts(buildLines([text]))).toEqual(alone)
    expect(texts(buildLines([text], { speakerOf }))).toEqual(cast)
  })

  const line = (text: string, seg: number, voice = 'narrator', para = 0): CutLine => ({
    refs: [{ para, seg }],
    voice,
    text,
    kind: 'narration',
  })
  // Exactly SHORT, the longest text that still looks for a neighbour.
  const short = 'a'.repeat(30)

  // Lengths are added without the blank between them: 30 + 300 = 330 just fits MAX_JOINED, and 301
  // is one too many. In the chain the first two become one line that is no longer short, and the
  // third goes to the last, as 30 + 290 = 320. A mark with no letter or digit ignores voice and
  // length, but not the paragraph.
  test.each([
    ['room for both', [line(short, 0), line('b'.repeat(300), 1)], 1],
    ['one too many', [line(short, 0), line('b'.repeat(301), 1)], 2],
    ['another voice between', [line(short, 0), line('b'.repeat(40), 1, 'vane'), line('b'.repeat(40), 2)], 3],
    ['another paragraph', [line(short, 0), line('b'.repeat(40), 0, 'narrator', 1)], 2],
    ['a stray mark joins any voice', [line('b'.repeat(40), 0, 'vane'), line('”', 1)], 1],
    ['a stray mark at the start joins the next', [line('”', 0), line('b'.repeat(40), 1, 'vane')], 1],
    ['a chain of short ones', [line(short, 0), line(short, 1), line(short, 2), line('b'.repeat(290), 3)], 2],
  ])('joined: %s', (_, lines, count) => {
    const before = structuredClone(lines)
    const joined = mergeShort(lines)
    expect(joined).toHaveLength(count)
    // A join must keep every ref in reading order, or a line would no longer know which segments
    // it covers.
    expect(joined.flatMap(each => each.refs)).toEqual(lines.flatMap(each => each.refs))
    // The joins change texts and refs in place, so they have to work on copies and leave the
    // caller's lines alone.
    expect(lines).toEqual(before)
  })
})

test('headings and words', () => {
  expect(['II. Eddystone', 'The Coffeehouse', 'A Night at the Inn'].every(isHeading)).toBe(true)
  // These fail in turn by the full stop, the small first letter, the small word of four letters,
  // and having no text; “at” and “the” pass above because they are shorter than four.
  expect(['The Coffeehouse.', 'the Coffeehouse', 'He went there', ''].some(isHeading)).toBe(false)
  // The dash parts “stop” and “the”, while the hyphen and the apostrophe hold their words
  // together: eight in all.
  expect(words('Don’t stop—the well-known “Zoë” said 3 times.')).toBe(8)
  // None of these stays within the Latin table, so the count is handed to countWords.
  expect(['吾輩は猫である。名前はまだ無い。', 'كِتَابٌ جَدِيدٌ', 'हिन्दी की किताब'].map(words)).toEqual([7, 2, 3])
})

test.each([
  '«نعم»، قال كريم. «لا».',
  '「はい。」と航は言った。雨が降った。船は静かだった。',
  '“好。”他说。“走吧！”下雨了。',
  '「…だめ」彼女は首を振った……「John」。',
  '“네.” 그가 말했다. 비가 왔다.',
  '그는 ‘책임’이라는 말에 “네”라고 했다.',
  'Han sa ”hej” och »hej» igen.',
])('joined as written: %s', text => {
  // Joined with nothing between, so a blank that was added or lost where two sentences or a quote
  // and its tag meet shows up.
  expect(
    buildLines([text])
      .map(line => line.text)
      .join(''),
  ).toBe(text)
})

test.each([' ', '\n', '"', '“', '‘', '” ', 'A', 'A ', 'A. ', '“Yes.” ', 'x’ ', 'a-', '字'])(
  '256 kB of %j are cut in linear time',
  unit => {
    // 1 << 18 is 262,144 characters; repeat drops the fraction when the unit's length does not
    // divide it.
    const text = unit.repeat((1 << 18) / unit.length)
    const start = process.cpuUsage()
    // The x at either end keeps trimming from removing a text made of blanks before the patterns
    // see it.
    buildLines(splitParagraphs(`x${text}x`))
    isHeading(text)
    words(text)
    // Counts the processor time of this process in microseconds, so 8 seconds; a busy machine
    // matters less than with a clock.
    expect(process.cpuUsage(start).user).toBeLessThan(8_000_000)
  },
)

test.each([
  '‘Ask O’Brien,’ she said.',
  '»Danke, ja«, sagte sie.',
  '‘DON’T go near l’Étoile,’ she said.',
  ...'Maj. Det. Sen. Gov. Insp. Mlle. Messrs. Lt.-Col. MR.'
    .split(' ')
    .map(title => `They sent for ${title} Hale at once.`),
])('one sentence, as written: %s', text => {
  // Merging would put short pieces back together and hide a wrong cut after a title, so it is
  // turned off.
  expect(buildLines([text], { noMerge: true }).map(line => line.text)).toEqual([text])
})
