import { expect, test } from 'vitest'
import { clean } from '../../../main/publish/records/clean.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { barcodeNote, takesOwnBarcode } from './barcode-note.ts'

test.each(QF_PUB.PRINTERS)('the cover and the checklist of %s say the same of the barcode', printer => {
  const rec = clean({ print: { printer } }, 'rtitle1')
  const known = QF_PUB.store(QF_PUB.printerStore(printer, 'paperback'))?.know.join() ?? ''
  expect(known).toContain('It adds the barcode itself')
  expect(barcodeNote(rec, false)).toContain('prints the barcode in it')
  expect(known.includes('unless yours is on the cover')).toBe(takesOwnBarcode(rec))
})
