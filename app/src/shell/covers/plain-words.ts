// A wish in plain words, cut into its pieces: what is asked for, and what is to go.

export interface Piece {
  /** In small letters from a to z; '' when it is written in others. */
  text: string
  /** As it was typed. */
  said: string
  /** 'less' for what is only too much, 'kept' for what is to stay as it is. */
  no?: 'gone' | 'less' | 'kept'
  /** Joined by "and" to something that is to go: things in it are to go too, all else is asked for. */
  perhaps?: boolean
}

const GONE =
  /\b(?:no|without|remove|delete|drop|hide|lose|minus|never|hate|dislike|instead of|rather than|get rid of|(?:don ?t|do not) (?:want|need|like|use|add)|(?:take|leave|turn|switch)\b.*\b(?:away|off|out)|turn off|switch off)\b/
/** Some of these mean it only of a thing: "kill the glow", "a stop sign". */
const GONE_AS_WELL =
  /\b(?:ditch|scrap|eliminate|avoid|nothing|anything but|(?:can ?t|cannot|can not) (?:stand|bear)|(?:should|must)(?:n ?t| not)|(?:has|have|needs?) to go|get\b.*\b(?:off|away|out)|(?:kill|skip|stop|cut|axe|bin|chuck|toss|dump|erase|forget|clear)(?= (?:the|that|this|those|these|all|any|its|my)\b)|go away)\b|^enough\b|\boff$/
/** An author may write these beside words that are the same in English. */
const GONE_ELSEWHERE =
  /\b(?:ohne|nicht|kein|keine|keinen|weg mit|sans(?= \w)(?! (?:serif|font|type))|pas|sin|senza|sem|zonder|geen|niet|utan|uden|uten|ikke|inte|bez|nie)\b/
const LESS = /\b(?:less|fewer|not|isn ?t|aren ?t|too(?= (?!please))|don ?t|do not|reduce)\b/
const KEPT = /\b(?:keep|keeps|stay|stays|leave|(?:don ?t|do not) (?:change|touch|move))\b/

const VERB = /\b(?:add|make|give|put|set|use|move|want|more)\b/

/** "Not big enough" and "not strong" ask for more of it, "not so strong" for less. */
const TOO_LITTLE = /\benough\b|\b(?:not|isn ?t|aren ?t) (?:very |really )?(?:strong|bright|visible|thick)\b/

function negationOf(text: string) {
  if ([GONE, GONE_AS_WELL, GONE_ELSEWHERE].some(words => words.test(text))) return 'gone'
  if (KEPT.test(text)) return 'kept'
  return LESS.test(text) && !TOO_LITTLE.test(text) ? 'less' : undefined
}

/** A joint, and the place before a word that turns the meaning round. */
const JOINTS =
  /([,;.!?\n]|\b(?:and|or|nor|(?<!anything )but|then|just)\b|(?=\b(?:without|no|(?<!\b(?:is|are|looks) )not|less|remove|minus|instead of|rather than)\b))/

/** "Change the red to gold": what it is now is no wish. */
export const EXCHANGE = /\b(?:change|swap|replace|turn)\b.*?\b(?:to|into|for|with|by)\b/

const plain = (text: string) =>
  text
    .replace(/[^a-z0-9 %#+-]/g, ' ')
    .replace(/ +/g, ' ')
    .trim()

export function piecesOf(wish: string): Piece[] {
  // Letter for letter, so that each piece can be found in what was typed.
  const cut = wish
    .replace(/[A-Z]/g, letter => letter.toLowerCase())
    .replace(/[’']/g, ' ')
    .split(JOINTS)
  const pieces: (Piece & { joint: string })[] = []
  let joint = ''
  let at = 0
  for (const [i, part] of cut.entries()) {
    const text = plain(part)
    const said = wish.slice(at, at + part.length).trim()
    at += part.length
    const last = pieces.at(-1)
    if (i % 2) joint = part || joint
    // "Curve it less"
    else if (/^less(?: please)?$/.test(text) && last && !joint) last.no = 'less'
    // "Gold? No, thanks"
    else if (/^no(?: thanks?(?: you)?)?$/.test(text) && last) last.no = 'gone'
    else if (text || /\p{L}/u.test(said)) {
      pieces.push({ text, said, joint, no: negationOf(text) })
      joint = ''
    }
  }
  // "No glow, outline or texture": the list ends in "or", so all of it is to go.
  for (const [i, piece] of pieces.entries()) {
    const before = pieces[i - 1]
    if (piece.no || !before?.no) continue
    if (before.no === 'kept') {
      if (piece.joint === 'and' && !VERB.test(piece.text)) piece.no = 'kept'
      continue
    }
    const next = pieces.slice(i).find(each => each.joint !== ',' || each.no)
    const isListed = /^n?or$/.test(piece.joint) || (piece.joint === ',' && /^n?or$/.test(next?.joint ?? ''))
    if (isListed) piece.no = before.no
    else if (piece.joint === 'and') piece.perhaps = true
  }
  return pieces.map(({ joint, ...piece }) => piece)
}
