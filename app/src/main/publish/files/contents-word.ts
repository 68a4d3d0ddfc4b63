/** What a list of contents is called in a book of that language. */
const WORDS: Record<string, string> = {
  es: 'Índice',
  fr: 'Table des matières',
  de: 'Inhalt',
  it: 'Indice',
  pt: 'Índice',
  nl: 'Inhoud',
  sv: 'Innehåll',
  da: 'Indhold',
  no: 'Innhold',
  fi: 'Sisällys',
  pl: 'Spis treści',
  cs: 'Obsah',
  hu: 'Tartalom',
  ro: 'Cuprins',
  tr: 'İçindekiler',
  ru: 'Содержание',
  uk: 'Зміст',
  ja: '目次',
  zh: '目录',
  ko: '차례',
  ar: 'المحتويات',
  he: 'תוכן העניינים',
  fa: 'فهرست',
  id: 'Daftar Isi',
}

/** `language` is a tag such as "de" or "pt-BR". */
export const contentsWord = (language: string) => WORDS[language.split('-')[0]] ?? 'Contents'
