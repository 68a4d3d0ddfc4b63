// What a book's first cover starts from: the genre and form that the brief or the AI's notes give away.

import { clip } from './ai-read/compare-words.ts'
import type { Check, CoverSeed } from './types.ts'

/** Beginnings of words in the notes. On a tie the earlier genre wins. */
const GENRE_WORDS = Object.entries({
  scifi:
    /\b(?:spaceship|starship|ship|alien|colony|colonist|planet|orbit|ftl|galax|stasis|android|robot|laser|hull|bridge crew|space)/gi,
  fantasy: /\b(?:magic|spell|wizard|dragon|elf|elves|kingdom|sword|sorcer|enchant|mana)/gi,
  romance: /\b(?:kiss|love|romance|heart|wedding|lover)/gi,
  thriller: /\b(?:assassin|agent|conspiracy|bomb|hostage|killer)/gi,
  mystery: /\b(?:detective|murder|clue|suspect|inspector)/gi,
  horror: /\b(?:monster|ghost|demon|haunt|corpse|scream)/gi,
  historical: /\b(?:king|queen|empire|war|century|castle)/gi,
  western: /\b(?:cowboy|sheriff|saloon|ranch|outlaw)/gi,
})

/** The narrower genres before the broad ones. */
const BRIEF_GENRES = Object.entries({
  cozy: /\b(?:co[sz][yi]e? (?:crime|myster(?:y|ies))|gentle (?:mystery|whodunn?it))\b/i,
  romantasy: /\bromantasy\b/i,
  litrpg: /\b(?:lit ?rpg|gamelit)\b/i,
  cultivation: /\b(?:xianxia|wuxia|cultivation novel)\b/i,
  cyberpunk: /\bcyberpunk\b/i,
  dystopian: /\bdystopian?\b/i,
  urban: /\burban fantasy\b/i,
  scifi: /\b(?:science[ -]fiction|sci[ -]?fi|space opera)\b/i,
  fantasy: /\b(?:(?:epic|high|dark|sword and sorcery|portal) fantasy|fantasy (?:novel|story|adventure|world))\b/i,
  horror: /\b(?:horror|ghost story)\b/i,
  thriller: /\b(?:thriller|suspense novel)\b/i,
  mystery: /\b(?:mystery|whodunn?it|(?:crime|detective) (?:novel|story))\b/i,
  romance: /\b(?:romance|love story|rom-?com)\b/i,
  western: /\bwestern\b/i,
  historical: /\bhistorical (?:fiction|novel|story)\b/i,
  ya: /\b(?:young adult|YA)\b/,
  children: /\b(?:children['’]s (?:book|story)|picture book)\b/i,
  memoir: /\bmemoir\b/i,
  comedy: /\b(?:comedy|comic novel|humorous (?:novel|story))\b/i,
  literary: /\bliterary (?:fiction|novel|story)\b/i,
})

/** Fewer of a genre's words in all the notes are chance. */
const LEAST_WORDS = 5

export const briefGenre = (brief: string) => BRIEF_GENRES.find(([, words]) => words.test(brief))?.[0] ?? ''

export function briefForm(brief: string): CoverSeed['form'] {
  if (/\bnovellas?\b/i.test(brief)) return 'novella'
  return /\b(?:short stor(?:y|ies)|novelettes?|flash fiction)\b/i.test(brief) ? 'story' : ''
}

const count = (text: string, words: RegExp) => text.match(words)?.length ?? 0

export function coverSeed({ brief = '', chapters, notes }: Pick<Check, 'brief' | 'chapters' | 'notes'>): CoverSeed {
  const summaries = chapters.map(({ id }) => notes[id]?.summary ?? '').filter(Boolean)
  const all = summaries.join(' ')
  const [[counted, words]] = GENRE_WORDS.toSorted(([, a], [, b]) => count(all, b) - count(all, a))
  const telling = summaries
    .map((summary, at) => ({ at, score: count(summary, words) }))
    .slice(1)
    .sort((a, b) => b.score - a.score)
    .slice(0, 3)
  const about = summaries.filter((_, at) => at === 0 || telling.some(note => note.at === at))
  return {
    genre: briefGenre(brief) || (count(all, words) >= LEAST_WORDS ? counted : ''),
    form: briefForm(brief),
    about: clip(about.join(' '), 1200),
  }
}
