import { createHash, X509Certificate } from 'node:crypto'
import { readFileSync } from 'node:fs'

/** Chromium's flags for a certificate that no browser knows: a copy run from source may use services on its computer. */
export function trusting(certificate: string | undefined) {
  if (!certificate) return []
  const key = new X509Certificate(readFileSync(certificate)).publicKey.export({ type: 'spki', format: 'der' })
  return [`--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`]
}
