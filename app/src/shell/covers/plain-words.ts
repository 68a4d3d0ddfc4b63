// A wish in plain words, cut into its pieces: what is asked for, and what is to go.

export interface Piece {
  text: string
  /** 'less' for what is only too much. */
  no?: 'gone' | 'less'
  /** Joined by "and" to something that is to go: things in it are to go too, all else is asked for. */
  perhaps?: boolean
}

const GONE =
  /\b(?:no|without|remove|delete|drop|hide|lose|minus|never|get rid of|turn off|don ?t (?:want|need|like|use|add)|do not (?:want|need|like|use|add)|(?:take|leave)\b.*\b(?:away|off|out))\b/
const LESS = /\b(?:less|fewer|not|isn ?t|aren ?t|too|don ?t|do not|reduce)\b/

const negationOf = (text: string) => (GONE.test(text) ? 'gone' : LESS.test(text) ? 'less' : undefined)

/** A joint, and the place before a word that turns the meaning round. */
const JOINTS = /([,;.!?\n]|\b(?:and|or|nor|but|then|just)\b|(?=\b(?:without|no|not|less|remove|minus)\b))/

const plain = (text: string) =>
  text
    .replace(/[^a-z0-9 %#+-]/g, ' ')
    .replace(/ +/g, ' ')
    .trim()

export function piecesOf(wish: string): Piece[] {
  const cut = wish.toLowerCase().replace(/[’']/g, ' ').split(JOINTS)
  const pieces: (Piece & { joint: string })[] = []
  let joint = ''
  for (const [i, part] of cut.entries()) {
    if (i % 2) joint = part || joint
    else if (plain(part)) {
      pieces.push({ text: plain(part), joint, no: negationOf(plain(part)) })
      joint = ''
    }
  }
  // "No glow, outline or texture": the list ends in "or", so all of it is to go.
  for (const [i, piece] of pieces.entries()) {
    const before = pieces[i - 1]
    if (piece.no || !before?.no) continue
    const next = pieces.slice(i).find(each => each.joint !== ',' || each.no)
    const isListed = /^n?or$/.test(piece.joint) || (piece.joint === ',' && /^n?or$/.test(next?.joint ?? ''))
    if (isListed) piece.no = before.no
    else if (piece.joint === 'and') piece.perhaps = true
  }
  return pieces.map(({ joint, ...piece }) => piece)
}
