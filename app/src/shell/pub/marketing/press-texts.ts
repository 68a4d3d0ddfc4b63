// The text files of the press kit.

import { QF_PUB } from '../../pub-rules/lib.ts'
import type { BookRecord } from '../desk.ts'
import { money, when } from '../kit/figures.ts'
import { keptText, withContact } from './marketing-words.ts'

/** Nothing without the fact. */
const said = (lead: string, fact: string | number) => (fact ? `${lead}${fact}` : '')
const joined = (between: string, parts: string[]) => parts.filter(Boolean).join(between)

function aboutTheBook(rec: BookRecord) {
  const { ids, price } = rec
  const priced = (lead: string, amount: number) => said(lead, amount && money(amount, price.currency))
  const links = rec.links.map(link => `${QF_PUB.linkName(link)}: ${link.url}`)
  const facts = joined('\n', [
    joined(': ', [rec.title, rec.subtitle]),
    said('by ', rec.author),
    said('Series: ', rec.series && rec.series + said(', book ', rec.seriesNo)),
    said('Genre: ', rec.genre),
    said('Publisher: ', rec.publisher),
    said('Publication date: ', when(rec.launch.date)),
    said('Pages: ', rec.print.pages),
    said('ISBN (e-book): ', ids.isbnEbook),
    said('ISBN (paperback): ', ids.isbnPrint),
    said('ISBN (hardcover): ', ids.isbnHard),
    said('ISBN (audiobook): ', ids.isbnAudio),
    priced('E-book: ', price.ebook),
    priced('Paperback: ', price.print),
    priced('Audiobook: ', price.audio),
  ])
  return joined('\n\n', [
    facts,
    said('Where to buy:\n', links.join('\n')),
    rec.tagline,
    said('In short:\n', rec.short),
    said('About the book:\n', rec.blurb),
    said('About the author:\n', rec.bio),
    QF_PUB.statement(rec),
    said('Press contact: ', rec.kit.contact.trim()),
  ])
}

function gathered(rec: BookRecord, ...kinds: string[]) {
  const pieces = QF_PUB.KIT.filter(({ kind }) => kinds.includes(kind))
  return joined(
    '\n\n\n',
    pieces.map(({ kind, name }) => said(`${name.toUpperCase()}\n\n`, keptText(rec, kind))),
  )
}

/** A file that would be empty is left out. */
export function pressTexts(rec: BookRecord) {
  const files = {
    'About the book.txt': aboutTheBook(rec),
    'Press release.txt': withContact(keptText(rec, 'press'), rec.kit.contact),
    'Interview questions.txt': keptText(rec, 'interview'),
    'Posts.txt': gathered(rec, 'hooks', 'post-short', 'post-instagram', 'post-video'),
    'Ad copy.txt': gathered(rec, 'ad-amazon', 'ad-facebook', 'ad-bookbub'),
  }
  return Object.entries(files).flatMap(([name, text]) => (text ? [{ name, text: `${text}\n` }] : []))
}
