// What the Publish desk asks for: its drafts, the marketing kit, and the two reads of a manuscript. The reads go by a
// few fixed patterns, so that a slip or a changed eye colour put into a book is really found.

import { type Answerer, picker } from './question.ts'

/**
 * The label becomes part of the pattern as it stands, so it must not hold characters that mean
 * something in a regular expression. A missing field gives an empty text.
 */
const fieldOf = (user: string, label: string) => new RegExp(`^${label}: (.*)$`, 'm').exec(user)?.[1] ?? ''
/**
 * Reaches from the first fence to the last, so fences inside the manuscript do not cut it short.
 */
const passageOf = (user: string) => /"""\n([\s\S]*)\n"""/.exec(user)?.[1] ?? ''

interface Book {
  title: string
  author: string
  /** The first name that the book's opening uses. */
  hero: string
}

const bookOf = (user: string): Book => ({
  title: fieldOf(user, 'Title'),
  author: fieldOf(user, 'Author') || 'The author',
  hero: /[a-z,] ([A-Z][a-z]{2,})/.exec(passageOf(user) || fieldOf(user, 'What it is about'))?.[1] ?? 'Edith',
})

const story = ({ hero }: Book) =>
  `${hero} notices what nobody else has, and cannot let it go. The people who know the truth would sooner it stayed lost.`
/**
 * Takes the whole Book as story does, so that it can stand in DRAFTS as a draft by itself.
 */
const stakes = ({ hero }: Book) => `With one night left, ${hero} has to choose between the answer and a way home.`

/** By a phrase of each task; a list is answered a line each. */
const DRAFTS: readonly (readonly [RegExp, (book: Book) => string | string[]])[] = [
  [/In three plain sentences, say what this book/, book => `${story(book)} ${stakes(book)}`],
  [
    /description for this book’s store page|words for the back cover of the printed book/,
    book => ['Some things are counted so that nobody asks about them.', story(book), stakes(book)].join('\n\n'),
  ],
  [/Say what this book is in one or two sentences/, stakes],
  [
    /Write four different taglines/,
    () => [
      'Somebody has been counting all along.',
      'The truth comes in with the tide.',
      'One night is all there is.',
      'Every light hides what it does not show.',
    ],
  ],
  [
    /Write ten search phrases/,
    () =>
      `coastal mystery, small town secrets, quiet fantasy, coming of age, family secrets, atmospheric fiction, stubborn heroine,
      harbour town, slow burn suspense, folklore inspired`.split(/,\s+/),
  ],
  [/What is this book’s genre\?/, () => 'Historical fantasy'],
  [/Answer with their three numbers only/, () => '1, 2, 3'],
  [
    /Write five different hooks/,
    ({ hero }) => [
      `${hero} counts things when afraid, and tonight the count is wrong.`,
      'Something has come ashore, and it is not leaving alone.',
      'The whole town knows the secret, and nobody will say it.',
      'There is a harbour where the fog keeps its own hours.',
      'What would you pay to bring one person home again?',
    ],
  ],
  [
    /headlines for an Amazon ad/,
    () => [
      'A quiet mystery for anyone who has ever waited up for someone.',
      'An atmospheric tale of debts and tides to read in one sitting.',
      'A stubborn heroine meets a town that would sooner forget.',
      'A story of fog and lamplight that keeps its secret to the end.',
    ],
  ],
  [
    /text of a Facebook and Instagram ad/,
    book => ['Tonight the count is wrong.', stakes(book), 'For readers who love old secrets and quiet courage.'],
  ],
  [
    /four different BookBub ad lines/,
    () => [
      'A quiet mystery with a long shadow',
      'One night, one secret, one way home',
      'Fog, lamplight and an unpaid debt',
      'The town knows more than it says',
    ],
  ],
  [
    /three different short social posts/,
    ({ title, hero }) => [
      `${title} is out today. The whole town knows the secret, and now you can too.`,
      `Meet ${hero}, who never could leave a question alone. ${title} is out now.`,
      `Fog, lamplight and one long night. ${title} is here.`,
    ],
  ],
  [
    /Write an Instagram caption/,
    ({ title }) =>
      `Tonight the count is wrong.\nOne night, one secret.\n${title} is out now.\n\n#newbook #bookstagram #mystery #fantasy #amreading #indieauthor #booklover #tbr`,
  ],
  [
    /20-second script for a short video/,
    ({ title, hero }) => [
      'Hook: What if the whole town was lying to you?',
      `Beats: ${hero} notices. Nobody answers. The night runs out.`,
      `Close: ${title} is out now.`,
    ],
  ],
  [
    /email from the author to their own readers/,
    book =>
      `${book.title} is out today, and I am so glad to hand it to you.\n\n${story(book)}\n\nI hope you will get your copy and tell me what you think.`,
  ],
  [
    /email from the author to one reader/,
    ({ title }) =>
      `I would love you to read an advance copy of ${title} before it is published. It is a quiet mystery about a debt.\n\nIf you can, please leave an honest review when it comes out. Thank you for reading.`,
  ],
  [
    /sentences for the last page of this book/,
    () =>
      'Thank you for reading. If you have a moment, please leave an honest review where you got this book: it helps other readers find it.',
  ],
  [
    /opening of a press release/,
    book =>
      `${book.author} publishes ${book.title}\n\n${book.author} has published ${book.title}, a new novel.\n\n${story(book)}`,
  ],
  [
    /six questions that a book blogger/,
    ({ title, hero }) => [
      `Where did the idea for ${title} come from?`,
      `How did ${hero} first come to you?`,
      'Why did you choose this place for the story?',
      'How did you go about writing it?',
      'What was the hardest part?',
      'What are you writing next?',
    ],
  ],
]

/**
 * A draft may return one text or a list. Wrapping and flattening makes a list of both, so a list
 * goes out as plain text with an entry on each line, never as JSON.
 */
const drafts = DRAFTS.map(
  ([asks, draft]): Answerer => ({ asks, answer: ({ user }) => [draft(bookOf(user))].flat().join('\n') }),
)

const picture: Answerer = {
  asks: /the one moment of a chapter that would make the best illustration/,
  // The whole message is the seed, so different chapters can get different pictures while the same
  // one keeps its own.
  answer: ({ user }) =>
    picker(user)([
      'A small figure with a ladder stands under a lamp on a foggy quay at dusk.',
      'A ferry drifts on flat grey water in the first cold light of morning.',
      'A kitchen door stands open to the night, with a kettle steaming in the lamplight.',
    ]),
}

const bio: Answerer = {
  asks: /You write short author biographies/,
  // Repeats what the author wrote between the fences word for word, so a test can find its own
  // input in the biography.
  answer: ({ user }) => `${fieldOf(user, 'The author writes as')} is a writer, and says: ${passageOf(user)}`,
}

/**
 * The keys are built into SLIP as they are, so a new one must be free of characters with a meaning
 * in a regular expression. Those of two words match only with a single space between them.
 */
const SLIPS = new Map([
  ['teh', 'the'],
  ['recieved', 'received'],
  ['definately', 'definitely'],
  ['seperate', 'separate'],
  ['untill', 'until'],
  ['wasnt', "wasn't"],
  ['didnt', "didn't"],
  ['their was', 'there was'],
  ['should of', 'should have'],
  ['could of', 'could have'],
])
const SLIP = new RegExp(`(\\w+ )?\\b(${[...SLIPS.keys()].join('|')})\\b( \\w+)?`, 'g')

const proofread: Answerer = {
  asks: /You are a careful proofreader of fiction\. Find the real mistakes in the passage/,
  answer: ({ user }) =>
    Array.from(
      passageOf(user).matchAll(SLIP),
      ([wrong, before = '', slip, after = '']) => `${wrong} => ${before}${SLIPS.get(slip)}${after}`,
    ).join('\n') || 'NONE',
}

/**
 * Each pattern has to capture the name first and the value second, because facts reads them by
 * position. They need the g flag for matchAll, which works on a copy and so leaves nothing behind
 * in these shared patterns.
 */
const FACTS = [
  ['eyes', /([A-Z][a-z]+) had (\w+) eyes/g],
  ['hair', /([A-Z][a-z]+) had (\w+) hair/g],
  ['age', /([A-Z][a-z]+) was ([\w-]+) years old/g],
  ['home', /([A-Z][a-z]+) lived in ([A-Z]\w+)/g],
] as const

const facts: Answerer = {
  asks: /note what it states plainly about its named characters/,
  answer: ({ user }) =>
    FACTS.flatMap(([kind, said]) =>
      Array.from(passageOf(user).matchAll(said), ([, name, value]) => `${name} | ${kind} | ${value}`),
    ).join('\n') || 'NONE',
}

/**
 * The first answerer whose pattern fits is the one that answers, so an entry placed earlier wins
 * if two ever fit the same question.
 */
export const publish = [proofread, facts, picture, bio, ...drafts]
