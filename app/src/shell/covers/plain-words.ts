// A wish in plain words, cut into clauses. One that speaks of what is not wanted must never be read as asking for it.

import { QF_COVER_FONTS } from './cover-fonts.ts'

export interface Clause {
  /** In small letters from a to z; '' when it is written in others. */
  text: string
  /** As it was typed. */
  said: string
  /** It says what is to go, or stands in one list with what does. */
  refuses: boolean
}

/** "Josefin Sans" is a typeface, "sans contour" French. */
const BEFORE_SANS = QF_COVER_FONTS.flatMap(({ family }) => /^(.+) Sans\b/.exec(family)?.[1]?.toLowerCase() ?? [])

/** Where words of the list below refuse nothing: "a drop shadow", "big enough to read", "the title goes at the bottom". */
const WANTED = new RegExp(
  `\\b(?:${[
    'drop[ -]?shadows?|stand(?:s|ing)? out|enough(?= to )|off(?=[ -]white)|rather(?!.* than\\b)|instead(?! of)',
    '(?:^|let s |i d |i would )go|(?:go|goes|going)(?= (?:across|at|in|on|to) the (?:top|bottom|middle|cent))',
    `(?<=\\b(?:${BEFORE_SANS.join('|')}) )sans|sans(?= (?:serif|font|type|(?:title|text|letters|lettering|in|for)\\b))`,
  ].join('|')})\\b`,
  'g',
)

/** Words that turn a wish round, in some languages whose authors may write them beside English ones. */
const REFUSES = new RegExp(
  `\\b(?:${[
    'no|not|none|nothing|never|without|less|fewer|too(?= \\w)|instead|rather|anything|enough|off|away|(?<!\\b(?:spaced?|spread)\\b.*)out|go|goes|gone|going|minus|nor',
    'remov\\w*|delet\\w*|drop\\w*|hid\\w*|los(?:e|es|ing)|stop\\w*|quit\\w*|avoid\\w*|hat(?:e|es|ed)|dislike\\w*|reduc\\w*|scrap|ditch|skip',
    '(?:don|doesn|isn|aren|won|can|shouldn|mustn|couldn|wouldn) t|cannot',
    'sans(?= \\w)',
    'ohne|nicht|kein\\w*|weg|pas|sin|senza|sem|zonder|geen|niet|utan|uden|uten|ikke|inte|bez|nie',
  ].join('|')})\\b`,
)
/**
 * A clause that begins anew after one that refuses: "no glow, make it bigger", "no glow, title at the bottom". An "or" goes
 * on with the list: "no banner, big letters or title at the top".
 */
const ASKS =
  /\b(?:add|give|make|move|place|put|set|use|want|with|an?|bigger|larger|smaller|bolder|higher|lower)\b|^(?!.* or )(?:.*\b(?:just|only|title (?:at|in))|author.* (?:at|in)) /

const JOINTS = /([,;.!?\n]|\b(?:and|(?<!anything )but|then)\b|(?=\b(?:without|no)\b))/

const plain = (text: string) =>
  text
    .replace(/[^a-z0-9 %#+-]/g, ' ')
    .replace(/ +/g, ' ')
    .trim()

export function clausesOf(wish: string): Clause[] {
  // Letter for letter, so that each clause can be found in what was typed.
  const parts = wish
    .replace(/[A-Z]/g, letter => letter.toLowerCase())
    .replace(/[’']/g, ' ')
    .split(JOINTS)
  const clauses: Clause[] = []
  let joint = ''
  let at = 0
  for (const [i, part] of parts.entries()) {
    const said = wish.slice(at, at + part.length).trim()
    at += part.length
    const text = plain(part)
    const last = clauses.at(-1)
    if (i % 2) joint += part
    // "Gold? No, thanks"
    else if (/^no(?: thank.*)?$/.test(text) && last) last.refuses = true
    else if (text || /\p{L}/u.test(said)) {
      const isListed = /^(?:,|and)+$/.test(joint) && !!last?.refuses && !ASKS.test(text)
      clauses.push({ text, said, refuses: isListed || REFUSES.test(text.replace(WANTED, '')) })
      joint = ''
    }
  }
  return clauses
}
