/*
 * Holds the fixed words of the start page for each workspace, together with example prompts and
 * the picture formats on offer. The page looks its texts up by workspace, so one drawing routine
 * serves all three. The only logic picks a random example that differs from the text already in
 * the box. Nothing here changes at run time.
 */
import type { Workspace } from '../../../common/records/route.ts'
import type { StudioTarget } from '../../frame/routes.ts'

interface HomeWords {
  /** Followed by ", <name>" and the mark. */
  greeting: string
  /**
   * Serves twice: as the paragraph under the greeting and as the accessible name of the text box.
   */
  lead: string
  placeholder: string
  start: string
  recent: string
  all: string
  /**
   * Handed to `QF.open` together with the workspace, so it has to be a target which that
   * workspace's own studio understands.
   */
  allAt: StudioTarget
  /**
   * Shown only once the recents have arrived and turn out empty; until they arrive, neither text
   * stands there.
   */
  none: string
  /** In place of `none` while the account can't be asked what there is. */
  unread: string
  icon: string
  /** What is typed here, as the download's banner calls it. */
  thing: string
  setUp: string
  setUpHow: string
}

export const COPY: Record<Workspace, HomeWords> = {
  write: {
    greeting: 'What will you write today',
    lead: 'Describe your book in a sentence or two. The AI plans it and writes chapter 1 with you.',
    placeholder: 'A lighthouse keeper’s daughter comes home to find the light dark and her father missing…',
    start: 'Plan my book',
    recent: 'Recent books',
    all: 'My books ›',
    allAt: { page: 'books' },
    none: 'Your first book will appear here. Describe it above to begin.',
    unread: 'Your books are in your account, which can’t be reached just now. They appear here once it can.',
    icon: 'book-open',
    thing: 'book',
    setUp: 'One step left: choose the AI that writes',
    setUpHow: 'Free on this computer, with your own key, or included in a plan.',
  },
  manga: {
    greeting: 'What story shall we draw',
    lead: 'Describe the story. The AI plans the pages, then draws them panel by panel.',
    placeholder: 'Who is in it, and what happens? A sentence or two is enough…',
    start: 'Start drawing',
    recent: 'Recent manga and comics',
    all: 'My comics ›',
    allAt: { page: 'library' },
    none: 'Your first manga or comic will appear here. Describe it above to begin.',
    unread: 'Your manga and comics are in your account, which can’t be reached just now. They appear here once it can.',
    icon: 'book-image',
    thing: 'story',
    setUp: 'One step left: choose the AI that draws',
    setUpHow: 'Free on this computer, with your own key, or with credits or a plan.',
  },
  audio: {
    greeting: 'Which book shall we narrate',
    lead: 'Add a manuscript, choose a narrator, and listen as your audiobook is recorded.',
    placeholder: 'Drop a manuscript here, or paste a link or the text itself…',
    start: 'Make the audiobook',
    recent: 'Recent audiobooks',
    all: 'My audiobooks ›',
    allAt: { route: 'library' },
    none: 'Your first audiobook will appear here. Add a manuscript above to begin.',
    unread: '',
    icon: 'headphones',
    thing: 'book',
    setUp: 'One step left: choose a narrator voice',
    setUpHow: 'Free on this computer, or with your own key.',
  },
}

/**
 * An empty list means the workspace offers no examples. `anIdea` would have nothing to return for
 * it, so the chip that calls it is drawn only for `write` and `manga`.
 */
export const IDEAS: Record<Workspace, readonly string[]> = {
  write: [
    'A retired clockmaker finds a letter in her own hand, dated next spring, naming the neighbour who will burn the town hall.',
    'Apprenticed to a mapmaker whose maps come true, Ilse draws one small lie, and an island full of people goes missing.',
    'Two rival bakers on one street inherit the same cottage, and must share its kitchen for a year or lose both their shops.',
    'When the last ferry leaves without him, a night porter learns that the hotel’s oldest guest has been dead since 1961.',
    'Sent to close a mountain school, inspector Tomas Reyl finds nine pupils who all dream the same door, and one has opened it.',
  ],
  manga: [
    'Mio delivers noodles to ghosts who pay in memories, until one bowl buys her the night her brother disappeared.',
    'A clumsy swordsmith forges a blade that refuses to cut, and the warlord who ordered it gives him seven days to explain.',
    'In a city where shadows are taxed, courier Ren finds a shadow with no owner, and it begs him for a place to hide.',
    'The worst player on an island’s only football team can hear the ball’s thoughts, and it is terrified of the final.',
    'Captain Oda’s ship sails on clouds, but its engine is a sleeping dragon, and this morning it opened one eye.',
  ],
  audio: [],
}

/**
 * The `id` goes to the studio as the chosen format and is also read by the person, in “Which book
 * becomes a webtoon?”. Home falls back to `manga` when no draft names a format, so that id has to
 * stay in the list.
 */
export const FORMATS = [
  { id: 'manga', label: 'Manga', tooltip: 'Full colour, read right to left' },
  { id: 'comic', label: 'Comic', tooltip: 'Full colour, read left to right' },
  { id: 'webtoon', label: 'Webtoon', tooltip: 'One long colour strip, made for phones' },
] as const

/** One at random, never the one that is there already. */
export function anIdea(ws: Workspace, now: string, random = Math.random) {
  const ideas = IDEAS[ws]
  // With five ideas, a random value of 0.5 gives 2.5, floored to index 2.
  const at = Math.floor(random() * ideas.length)
  // If the pick is what the box already holds, the next one is taken, wrapping at the end: index 4
  // of five becomes (4 + 1) % 5 = 0. The match is exact, so an example the person has edited
  // counts as different text.
  return ideas[at] === now ? ideas[(at + 1) % ideas.length] : ideas[at]
}
