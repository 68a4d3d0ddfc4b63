// The support form. In the desktop app it starts with the report that the app has prepared.

import { $, call, sentenceOf } from './calls.ts'
import { suite } from './manga-suite.ts'

const [subject, message] = ['subject', 'message'].map(id => $<HTMLInputElement>(id))

suite?.errorReport().then(report => {
  if (!report) return
  subject.value = report.summary
  message.value = report.text
})

$('support').addEventListener('submit', async event => {
  event.preventDefault()
  try {
    await call('support-contact', { action: 'send', subject: subject.value, message: message.value })
    suite?.errorReportSent()
    $('sent').textContent = 'Thank you. Your message has arrived.'
  } catch (error) {
    $('sent').textContent = sentenceOf(error)
  }
})
