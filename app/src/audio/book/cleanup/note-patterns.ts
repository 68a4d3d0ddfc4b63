/** A pattern in any case, in which a blank stands for any white space and `~n~` for up to n characters of a sentence. */
const phrase = (source: string) =>
  new RegExp(source.replace(/ /g, String.raw`\s+`).replace(/~(\d+)~/g, String.raw`\b[^.!?]{0,$1}\b`), 'i')

const PERSON = `(?:translator|editor|author)(?:['’]?s|['’])?`
const TOKEN = '(?:power stones?|golden tickets?)'

/** Kofi is a name as well, and discord a word. */
const SUPPORT = String.raw`\b(?:patreon|ko-fi|buymeacoffee|(?:my|our|(?:me|us) on) (?:kofi|discord)|kofi(?:\.com| link| page)|discord (?:server|link|channel))\b`

const CREDITED = String.raw`translators?|translated by|translation checkers?|tls?|t\/l|editors?|edited by|proof-?read(?:ers?|ing| by)?|prs?|tlc|qcs?|typesetters?`
const COPYRIGHT_LINE = String.raw`\s*(?:©\s*)?(?:\d{4}|[a-zÀ-ɏͰ-῿぀-퟿])[^\n\r]{0,120}$`

/** What only web-novel sites, translators and editors write. */
export const NOTES = [
  String.raw`^\s*[[(]?(?:t\/n|tl\s*n(?:ote)?s?|tn|${PERSON} notes?|ed\.?\s*n(?:ote)?|a\/n|pr notes?|` +
    String.raw`note from the (?:translator|author|editor))\s*[:：–—)\]-]`,
  String.raw`^\s*[[(]?${PERSON} (?:notes?|thoughts|corner|words)[)\]]?\s*$`,
  // Taken without leave.
  String.raw`^\W*(?:unauthori[sz]ed (?:duplication|reproduction|distribution|reposting)|stolen (?:content|chapter|story|novel))\b`,
  String.raw`\b(?:exclusively|only) (?:available )?(?:on|at) ` +
    String.raw`(?:[\w-]+\.(?:com|net|org|io|co)|royal\s*road|webnovel|wattpad|scribble\s*hub|patreon)`,
  // Copyright lines.
  String.raw`^\s*©${COPYRIGHT_LINE}|^\s*(?:copyright|\(c\))\s*(?:©|\(c\)|\d{4}|by\b)[^\n\r]{0,120}$|\ball rights reserved\b`,
  // Where to read on.
  String.raw`\bthis translation (?:was|is|has been) (?:made|done|brought|provided) by\b|` +
    String.raw`\bread more translated (?:novels|chapters|stories)\b|\bread more (?:novels|chapters)~30~please visite?\b`,
  String.raw`\breport chapter\b|\bbroken links?~40~non-?standard content\b`,
  // Votes.
  String.raw`\bvote\b[^.!?\r\n]{0,40}\b${TOKEN}\b|` +
    String.raw`\b${TOKEN}\b[^.!?\r\n]{0,40}\b(?:votes?|voting|novel|this book|ranking)\b`,
  String.raw`\blike it\s*\?\s*add\b|\byour gift is the motivation\b|\bcreation is hard\W{1,3}cheer me up\b`,
  String.raw`\bcomment it and let me know\b|\b(?:chapters? (?:(?:is|was) )?sponsored by|sponsored chapter)\b`,
  String.raw`\b(?:advanced?|bonus|sponsored|mass release) chapters?~60~(?:patreon|support|available|tier|thanks|sponsor)\b`,
].map(phrase)

/** Credits and copyright lines that begin as a sentence of a story may: Cleaner by far, the room was hers. */
export const LABELS = [
  // A "raw-boned" man is none, nor is "Pr---t" that an author left out.
  String.raw`^\s*[[(]?(?:${CREDITED}|translation|editing|raws?(?: provider)?(?!-\w)|cleaners?)\s*(?:[:：–—|]|-(?!--\w)|\bby\b)`,
  String.raw`^\s*(?:copyright|\(c\))${COPYRIGHT_LINE}`,
  String.raw`^\W*(?:(?:my|our|the) )?${SUPPORT}(?: page| link|\.com.*)?\s*(?:[:：–—|-]|$)`,
].map(phrase)

/** A mark at the end, and two small words in a row or a speaker before it: a credit only names people. */
export const SENTENCE = /^(?=.*\s\p{Ll}+\s+\p{Ll}|[^:：]+[:：]).*[.!?…]["”’']?$/su

/** What a site says of its text, and a story of other things: notes only where `OF_THIS_TEXT` fits too. */
export const CLAIMS = [
  String.raw`\b(?:this|the) (?:story|tale|narrative|content|novel|chapter|book|work|text|fiction|translation)~80~` +
    '(?:stolen|pirated|unauthori[sz]ed|illicitly|unlawfully|misappropriated|taken without|' +
    String.raw`(?:is|was|been) (?:\w+ly )?(?:lifted|copied))\b`,
  String.raw`\b(?:stolen|pirated|unauthori[sz]ed|illicitly|unlawfully|misappropriated|lifted|taken)~80~` +
    String.raw`(?:amazon|royal\s*road|without the author(?:['’]?s)? (?:permission|consent|knowledge))\b`,
  String.raw`\bunauthori[sz]ed (?:duplication|reproduction|use|copy|copies|distribution|reposting)\b|` +
    String.raw`\bstolen (?:content|copy|chapter|story|novel)\b`,
  String.raw`\bif you (?:find|see|spot|encounter|come across)~80~(?:on amazon|stolen|another (?:site|website|platform)|` +
    String.raw`this (?:story|novel|tale|narrative|chapter) (?:on|at|elsewhere))\b`,
  String.raw`\bif you are (?:not )?reading this (?:on|at|anywhere|somewhere)\b`,
  String.raw`\b(?:should|must|can) only be (?:available|published|posted|hosted) (?:on|at)\b`,
  String.raw`\b(?:this|the) (?:text|content|chapter|novel|story|translation|work|book)~60~only~30~` +
    String.raw`(?:available|published|posted|hosted|read) (?:on|at)\b`,
  String.raw`\b(?:this|the) (?:text|content|chapter|novel|story|translation|work) (?:is|has been) ` +
    String.raw`(?:copyrighted|protected by copyright|the property of)\b`,
  String.raw`\bthis (?:(?:is|was) )?(?:updated|uploaded|first published|translated) (?:by|at|on)\b`,
  String.raw`\bearly chapters?~60~(?:support|available|tier|thanks|sponsor)\b`,
].map(phrase)

/** Chapters that are there already, in the languages that such sites have: The next chapter is up on my Patreon. */
const READY =
  String.raw`\b(?:chapters?|arcs?|books?|volume|stor(?:y|ies)|polls?|kapitel|chapitres?|cap[ií]tulos?|capitol[oi])(?: \S+)? ` +
  String.raw`(?:is|are|ist|sind|est|sont|est[áãa]n?o?|è|sono)(?: \S+){0,2} (?:on|auf|sur|en|no|su) (?:my |our |the )?(?:patreon|ko-fi)\b`

/** How a site speaks of it: with an address, of what is offered to those who give, and to them in their language. */
const OFFER =
  String.raw`\w\.(?:com|gg)\/\w|(?:moi|nous|mich|uns|me|nos) (?:sur|auf|en) .*!\W*$|` +
  String.raw`\bwe (?:now |also )?have an? .*!\W*$|${READY}|\bpatreon (?:is|has) .*\bchapters?\b|` +
  String.raw`\b(?:(?:\d+|more|advanced?|early|bonus|extra) chapters?|chapters? (?:ahead|early|per)|weeks? early|` +
  'read ahead|early access|(?:subscribe|sign up) to|become a (?:patron|member)|donat(?:e|ing) (?:on|via|to)|tips are welcome|' +
  String.raw`(?:thanks|thank you|shout[-\s]?outs?) to (?:all|everyone|my|our)|here(?:['’]s| is) (?:the|my|our)|link here)\b|` +
  String.raw`\b(?:is|links?)(?: now| are)? (?:here|below|live)\W*$|\blinks? (?:is |are )?in (?:my|the) (?:bio|profile|description|comments)\b`

/** What a site asks of its readers, and a story's people do: notes also where they open a sentence or `TO_READER` fits. */
export const APPEALS = [
  // A story may tell of it.
  String.raw`^(?=.*${SUPPORT})(?!.*\b(?:i|he|she|his|her|they|was|were|had)\b).*(?:${OFFER})`,
  String.raw`\b(?:join|support(?:ing)?|follow|find|read|visit|see|check out|hang out|come (?:and )?(?:chat|hang|say|talk)|` +
    String.raw`(?:head|hop) (?:on )?over|vote (?:in|on|for)|ask me anything)~40~${SUPPORT}|\bjoin the discord\b`,
  String.raw`\breport (?:the )?(?:violation|infringement|sightings|any instances|any sightings)\b`,
  String.raw`\b(?:read|find|get) (?:the )?(?:latest|newest|next|more|advanced?|early|new|full) ` +
    String.raw`(?:chapters?|releases?|updates?)\b`,
  String.raw`\bfor (?:a )?(?:better|smoother|faster) (?:reading )?experience\b|\bif you find any errors?\b`,
  String.raw`\b(?:chapter|content) (?:(?:is|was) )?(?:updated|uploaded|first published|translated|brought to you) (?:by|at|on)\b`,
  String.raw`\bthis (?:(?:is|was) )?brought to you (?:by|at|on)\b|\bsponsored by\b`,
  String.raw`\b(?:give|send|toss|throw|spare)\b[^.!?\r\n]{0,40}\b${TOKEN}\b|\b${TOKEN}\s*(?:[,!]\s*)?\b(?:please|pls|plz)\b`,
  String.raw`\bvote (?:for|with)~40~(?:novel|this book|this story|stones?|tickets?)\b`,
  String.raw`\badd (?:(?:it|this (?:book|novel|story)) )?to (?:your )?(?:library|collection|bookshelf)\b`,
  String.raw`\b(?:buy\s*me\s*a\s*(?:coffee|ko-?fi)|cheer me up|give me more motivation)\b|\bthumbs? up~30~(?:support|book)\b`,
  String.raw`\b(?:leave|drop) a (?:review|comment|like|rating)\b|\bcomment below\b|` +
    String.raw`\b(?:rate|review) (?:this|the|my) (?:story|novel|book|fiction)\b`,
  String.raw`\bcheck out my (?:other )?(?:works?|novels?|stories|books?)\b`,
].map(phrase)

/** Speaks of this very text, of a site, or to whoever reads. */
export const OF_THIS_TEXT = phrase(
  String.raw`\b(?:this (?:story|tale|narrative|content|novel|chapter|book|work|text|fiction|translation)|` +
    `author(?:['’]?s)? (?:permission|consent|knowledge)|copyright(?:ed)?|` +
    String.raw`(?:on|from|at|to|via) (?:amazon|royal\s*road|wattpad|scribble\s*hub)|\w+\.(?:com|net|org|io)|web\s*site|` +
    '(?:another|other|our|this|original|official) (?:site|platform)s?|' +
    String.raw`you(?: are|['’]re)(?: not)? reading|dear readers?|please report|visit us|(?:is|are) (?:strictly )?prohibited)\b`,
)

const ASKS =
  "please|pls|plz|(?:don['’]?t|do not) forget|feel free|(?:be|make) sure to|let me know|you can|" +
  String.raw`if you(?:['’]d|['’]re| are| would)? (?:like|enjoy|love|want|wish|have|find any)\w*|` +
  'thank(?:s| you) for reading|support (?:me|us|the (?:author|translator))'
const HOPES =
  String.raw`(?:i )?hope you(?:['’]ve| have)? (?:like|enjoy|love)\w*|` +
  String.raw`i(?:['’]d| would| will|['’]ll) (?:be (?:\w+ )?(?:grateful|happy|glad)|(?:\w+ )?appreciate)`

export const TO_READER = phrase(String.raw`\b(?:${ASKS}|${HOPES})\b`)

/** All that may stand before a request which opens its sentence. */
export const LEAD_IN = /^\W*(?:(?:and|also|so|do|just|go|come|now|remember to|consider|p\.?s)\W+){0,3}$/i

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
