import { countWords } from '../../../../common/language/every-script.ts'
import { isNamedPart } from '../../../../common/language/heading-words.ts'
import { fold } from './text.ts'

const NO_TITLE = [
  /^microsoft (?:word|powerpoint) - /i,
  /\.(?:docx?|rtf|odt|pages|txt|pdf|indd|tex)$/i,
  /^(?:document|untitled|new document|draft|title|book title|untitled document|unknown title|doc)[\s\d]*$/i,
  /^(?:dokument|documento|sans titre|sin título|senza titolo|sem título|unbenannt|naamloos|документ)[\s\d]*$/iu,
]
const NO_AUTHOR = new Set([
  'windows user',
  'office user',
  'user',
  'admin',
  'administrator',
  'owner',
  'author',
  'unknown',
  'unknown author',
  'anonymous (unknown)',
  'apple',
  'mac user',
  'default',
  'python-docx',
  'calibre',
  'adobe',
  'pc',
  'hp',
  'dell',
  'lenovo',
  'asus',
  'acer',
  'your name',
  'author name',
])
/** What Windows and Office in any language call whoever gave no name: "utilisateur", "Usuario de Windows", "Microsoft account". */
const NO_AUTHOR_ABROAD =
  /^[^,(]*(?:microsoft|майкрософт|微软)|^(?:windows-)?(?:utilisateur|usuario|usuário|benutzer|anwender|utente|gebruiker|użytkownik|användare|bruger|bruker|пользователь|propriétaire|administrateur|administrador|besitzer|auteur|autor|autore)(?: (?:de |do |di |systemu )?(?:windows|office))?$/iu

/** A title from a file's properties; empty when a program wrote it because nobody filled the field in. */
export function realTitle(title: string | null | undefined) {
  const text = fold(title)
  return NO_TITLE.some(form => form.test(text)) ? '' : text
}

export function realAuthor(author: string | null | undefined) {
  const text = fold(author)
  return NO_AUTHOR.has(text.toLowerCase()) || NO_AUTHOR_ABROAD.test(text) ? '' : text
}

/** A licence may have its stars round them, or a page's bold type. */
const field = (names: string) => new RegExp(String.raw`^[^\S\n]*\**(?:${names})\**:([^\n]*\S[^\n]*)`, 'im')
const TITLE = field('title')
const AUTHOR = field('author|by')
const GUTENBERG = /^\**(?:the )?project gutenberg(?:[’']s(?: etext of)?| e-?(?:book|text) of)\s+/i
const TITLE_AND_BY = /^(?=[^\n]*\S)([^\n]{2,90})\n[^\S\n]*\n[^\S\n]*by[^\S\n]+([A-Z][^\n]{2,80})$/m
const FAMILY = String.raw`(?:\p{Lu}|\p{Ll}[’']\p{Lu})[^\s,;:!?]*`
const BETWEEN = 'von|van|der|den|ter|zu|de|del|della|di|da|do|dos|das|du|la|le|e|y|i|af|av|al|el|ibn|bin'
/** Other languages are believed only with a whole name after them: "De Paris" and "作者は…" may begin a story. */
const BY_ABROAD = [
  `(?:[Vv]on|[Pp]ar|[Pp]or|[Dd]i|[Vv]an|[Aa]v|[Aa]f|de|[Yy]azan:?|[Аа]втор:?) (${FAMILY}(?: (?:${BETWEEN}))*(?: ${FAMILY})+(?: (?:${BETWEEN}|${FAMILY}))*)`,
  String.raw`(?:作者|著者|著|지은이|저자|تأليف|بقلم|נכתב בידי|מאת)[\s:：]+([\p{L}\p{M}][\p{L}\p{M}·・’'-]*(?: [\p{L}\p{M}’'-]+){0,4})`,
].join('|')
/** A paragraph of its own, below the very first one. */
const TITLE_AND_BY_ABROAD = new RegExp(
  String.raw`^([^\n]{1,90})\n\s*\n[^\S\n]*(?:${BY_ABROAD})[^\S\n]*(?:\n[^\S\n]*\n|\n?$)`,
  'u',
)

function namesAbroad(head: string) {
  const [, title = '', ...by] = TITLE_AND_BY_ABROAD.exec(head) ?? []
  return isNamedPart(title.trim()) ? [] : ['', title, by.find(Boolean)]
}

/** Further down it is one story of several that has a title and an author. */
const MOST_BEFORE = 200

function namesAtHead(head: string) {
  const found = TITLE_AND_BY.exec(head)
  return found && countWords(head.slice(0, found.index)) <= MOST_BEFORE ? found : null
}

/** The title and the author that a plain text names in its first lines. */
export function textMeta(text: string) {
  const head = text.slice(0, 6000).replace(/\r\n?/g, '\n')
  const name = (found: string | undefined) => (found ?? '').trim().slice(0, 200)
  const title = name(TITLE.exec(head)?.[1])
  const author = name(AUTHOR.exec(head)?.[1])
  if (title) return { title, author }
  const first = fold(/^\s*([^\n]*)/.exec(head)![1])
  if (GUTENBERG.test(first)) return { author, ...gutenbergNames(first) }
  const [, line = '', by = ''] = namesAtHead(head) ?? namesAbroad(head.trimStart())
  return { title: line.trim(), author: author || by.trim() }
}

/** A Project Gutenberg page calls itself after its site, its book and its author: "…, by Jane Doe". */
export function gutenbergNames(title: string) {
  if (!GUTENBERG.test(title)) return { title }
  const [, name, author = ''] = /^(.+?)(?:,?\s+by\s+(\S.*?))?[.*]*$/is.exec(title.replace(GUTENBERG, ''))!
  return { title: name, author }
}
