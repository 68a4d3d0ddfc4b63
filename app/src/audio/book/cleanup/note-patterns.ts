/** A pattern in any case, in which a blank stands for any white space and `~n~` for up to n characters of a sentence. */
const phrase = (source: string) =>
  new RegExp(source.replace(/ /g, String.raw`\s+`).replace(/~(\d+)~/g, String.raw`\b[^.!?]{0,$1}\b`), 'i')

const PERSON = `(?:translator|editor|author)(?:['’]?s|['’])?`
const TOKEN = '(?:power stones?|golden tickets?)'

/** What web-novel sites, translators and editors add to a story. */
export const NOTES = [
  // Credits. A "raw-boned" man is none.
  String.raw`^\s*[[(]?(?:translators?|translated by|translation(?: checkers?)?|tls?|t\/l|editors?|edited by|editing|` +
    String.raw`proof-?read(?:ers?|ing| by)?|prs?|tlc|qcs?|raws?(?: provider)?(?!-\w)|typesetters?|cleaners?)` +
    String.raw`\s*(?:[:：–—|-]|\bby\b)`,
  // Notes.
  String.raw`^\s*[[(]?(?:t\/n|tl\s*n(?:ote)?s?|tn|${PERSON} notes?|ed\.?\s*n(?:ote)?|a\/n|pr notes?|` +
    String.raw`note from the (?:translator|author|editor))\s*[:：–—)\]-]`,
  String.raw`^\s*[[(]?${PERSON} (?:notes?|thoughts|corner|words)[)\]]?\s*$`,
  // Taken without leave.
  String.raw`\b(?:this|the) (?:story|tale|narrative|content|novel|chapter|book|work|text|fiction|translation)~80~` +
    String.raw`(?:stolen|pirated|unauthori[sz]ed|illicitly|unlawfully|misappropriated|lifted|copied|taken without)\b`,
  String.raw`\b(?:stolen|pirated|unauthori[sz]ed|illicitly|unlawfully|misappropriated|lifted|taken)~80~` +
    String.raw`(?:amazon|royal\s*road|without the author(?:['’]?s)? (?:permission|consent|knowledge))\b`,
  String.raw`\bunauthori[sz]ed (?:duplication|reproduction|use|copy|copies|distribution|reposting)\b|` +
    String.raw`\bstolen (?:content|copy|chapter|story|novel)\b`,
  String.raw`\breport (?:the )?(?:violation|infringement|sightings|any instances|any sightings)\b`,
  String.raw`\bif you (?:find|see|spot|encounter|come across)~80~(?:on amazon|stolen|another (?:site|website|platform)|` +
    String.raw`this (?:story|novel|tale|narrative|chapter) (?:on|at|elsewhere))\b`,
  String.raw`\bif you are (?:not )?reading this (?:on|at|anywhere|somewhere)\b`,
  // Where alone it may be read.
  String.raw`\b(?:should|must|can) only be (?:available|published|posted|hosted) (?:on|at)\b`,
  String.raw`\b(?:this|the) (?:text|content|chapter|novel|story|translation|work|book)~60~only~30~` +
    String.raw`(?:available|published|posted|hosted|read) (?:on|at)\b`,
  String.raw`\b(?:exclusively|only) (?:available )?(?:on|at) ` +
    String.raw`(?:[\w-]+\.(?:com|net|org|io|co)|royal\s*road|webnovel|wattpad|scribble\s*hub|patreon)`,
  String.raw`\b(?:this|the) (?:text|content|chapter|novel|story|translation|work) (?:is|has been) ` +
    String.raw`(?:copyrighted|protected by copyright|the property of)\b`,
  // Copyright lines.
  String.raw`^\s*(?:copyright|©|\(c\))\s*(?:©\s*)?(?:\d{4}|[a-zÀ-ɏͰ-῿぀-퟿])[^\n\r]{0,120}$|\ball rights reserved\b`,
  // Where to read on.
  String.raw`\b(?:read|find|get) (?:the )?(?:latest|newest|next|more|advanced?|early|new|full) ` +
    String.raw`(?:chapters?|releases?|updates?)\b`,
  String.raw`\bfor (?:a )?(?:better|smoother|faster) (?:reading )?experience\b`,
  String.raw`\bthis translation (?:was|is|has been) (?:made|done|brought|provided) by\b|` +
    String.raw`\bread more translated (?:novels|chapters|stories)\b|\bread more (?:novels|chapters)~30~please visite?\b`,
  String.raw`\bif you find any errors?\b|\breport chapter\b|\bbroken links?~40~non-?standard content\b`,
  String.raw`\b(?:chapter|content|this) (?:(?:is|was) )?(?:updated|uploaded|first published|translated|brought to you) ` +
    String.raw`(?:by|at|on)\b`,
  // Support and votes.
  String.raw`\b(?:patreon|ko-?fi|buy\s*me\s*a\s*coffee|join (?:our|my|the) discord|discord (?:server|link|channel))\b`,
  String.raw`\b(?:vote|give|send|toss|throw|spare)\b[^.!?\r\n]{0,40}\b${TOKEN}\b|` +
    String.raw`\b${TOKEN}\b[^.!?\r\n]{0,40}\b(?:votes?|voting|novel|this book|ranking)\b|` +
    String.raw`\b${TOKEN}\s*(?:[,!]\s*)?\b(?:please|pls|plz)\b|` +
    String.raw`\bvote (?:for|with)~40~(?:novel|this book|this story|stones?|tickets?)\b`,
  String.raw`\badd (?:(?:it|this (?:book|novel|story)) )?to (?:your )?(?:library|collection|bookshelf)\b|` +
    String.raw`\blike it\s*\?\s*add\b`,
  String.raw`\byour gift is the motivation\b|\bcheer me up\b|\bgive me more motivation\b|\bthumbs? up~30~(?:support|book)\b`,
  String.raw`\b(?:leave|drop) a (?:review|comment|like|rating)\b|\bcomment below\b|\bcomment it and let me know\b|` +
    String.raw`\b(?:rate|review) (?:this|the|my) (?:story|novel|book|fiction)\b`,
  String.raw`\b(?:advanced?|early|bonus|sponsored|mass release) chapters?~60~` +
    String.raw`(?:patreon|support|available|tier|thanks|sponsor)\b|\bsponsored (?:by|chapter)\b`,
  String.raw`\bcheck out my (?:other )?(?:works?|novels?|stories|books?)\b`,
].map(phrase)

/** Words that make a site's name a notice. */
export const SITE_WORDS = phrase(
  String.raw`\b(?:read|reading|visit|find|found|(?:updat|upload|publish|post|host|translat)\w*|source|taken|stolen|copied|` +
    'chapters?|available|exclusive|first|latest|faster|better|support|original|content|novel|experience|' +
    String.raw`dot\s*com|com|net|org)\b`,
)

const TURN = '(?:previous|prev|next|index|toc|table of contents)'

/** Lines that are only a site's furniture. */
export const FURNITURE = [
  String.raw`^[[(<«\s]*(?:previous|prev|next)(?: chapter)?(?:\s*[|/·•]\s*${TURN}(?: chapter)?)*[\])>»\s]*$`,
  '^(?:table of contents|toc|index|advertisements?|ads?|sponsored content|click here.{0,60}|' +
    'tap the screen to use advanced tools.*|use arrow keys.*|restore scroll position|' +
    'tap (?:the )?(?:middle|cent(?:re|er)) of the screen.{0,60}|report(?: (?:chapter|error|problem))?|show (?:more|less)|' +
    'share (?:to|with) your friends|bookmark(?: this chapter)?|font size.{0,20}|' +
    String.raw`(?:chapter )?comments?\s*\(\d*\)|\(?end of chapter\)?|-+\s*end\s*-+)[.!]?$`,
].map(phrase)

const MARK = String.raw`t\/n|tl\s*n(?:ote)?|tn|tl|translator(?:['’]?s)? note|ed(?:itor)?(?:['’]?s)? note|e\/n|pr note|a\/n`

/** A translator's note in brackets, wherever it stands. */
export const INLINE_NOTE = new RegExp(
  String.raw`[[(（【]\s*(?:${MARK.replace(/ /g, String.raw`\s+`)})\s*[:：][^\])）】]{0,600}[\])）】]`,
  'gi',
)
