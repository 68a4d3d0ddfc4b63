import { curl } from './curl.ts'
import { AI_HOW, aiAnswers, aiSaid, copyrightPage, statement } from './disclosure.ts'
import { coverGenre, invitation, KIT, launch, steps } from './launch.ts'
import { BUY, buyAt, CONTACT_GAP, gaps, linkName, OWN_SHOPS, ownShop } from './links.ts'
import { describe, keywordsFor, subjectsFor } from './store-words.ts'
import { QF_STORES } from './stores.ts'
import { SUBJECTS } from './subjects.ts'
import { fit, isbnOk, PRINTERS, printerStore, royalty, store, TRIMS, trim, words } from './sums.ts'
import { pagesFor, wrap } from './wrap.ts'

const rules = {
  STORES: QF_STORES,
  store,
  words,
  fit,
  TRIMS,
  trim,
  PRINTERS,
  printerStore,
  wrap,
  pagesFor,
  describe,
  keywordsFor,
  SUBJECTS,
  subjectsFor,
  AI_HOW,
  aiSaid,
  aiAnswers,
  statement,
  copyrightPage,
  isbnOk,
  royalty,
  BUY,
  buyAt,
  OWN_SHOPS,
  ownShop,
  linkName,
  curl,
  launch,
  steps,
  KIT,
  coverGenre,
  invitation,
  CONTACT_GAP,
  gaps,
}

type Rules = typeof rules

/** Every sum of publishing that needs neither AI nor network. Pages add optional members of their own to this interface. */
export interface PublishRules extends Rules {}

export const QF_PUB: PublishRules = rules

if (typeof window !== 'undefined') Object.assign(window, { QF_PUB })
