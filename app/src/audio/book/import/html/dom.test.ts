import { expect, test } from 'vitest'
import { htmlToText } from '../textform.ts'
import { parsePage } from './dom.ts'

test.each([
  ['<title>T</title><p>a<p>b', '<p>a</p><p>b</p>'],
  ['<!doctype html [ <!ENTITY x "y"> ]>\n<html><head><title>T</title></head><p>a</html>', '<p>a</p>'],
  ['<head><noscript><img></noscript><title>T</title><body class="x">a <b>b</b>', 'a <b>b</b>'],
  ['<html><title>T</title><body>a</body></html><p>b</p><body>c', 'a<p>b</p>c'],
  ['<!-- <body> --><title>T</title>words <script>"<body>"</script>', 'words <script>"<body>"</script>'],
  ['<title>T</title><div><body>a</body></div>b', '<div>a</div>b'],
  ['<title>T</title><script>cut short', ''],
])('a page has one head and one body: %s', (markup, body) => {
  const page = parsePage(markup)
  expect([page.title, page.body.innerHTML, page.documentElement.children.length]).toEqual(['T', body, 2])
})

test.each([
  ['<A HREF="/x" onClick=go()>a</A>', '<a href="/x" onclick="go()">a</a>'],
  ['<p title="a > b">a</p><p>b', '<p title="a > b">a</p><p>b</p>'],
  ['<p title="<body>">a</p>', '<p title="<body>">a</p>'],
  ['3 < 4 and <3> a</3>', /^3 (?:&lt;|<) 4 and/],
  // A quote that never closes takes none of the words along.
  ['<p class="a>It rained.</p><p>On.', '<p>It rained.</p><p>On.</p>'],
])('tags are found as the standard has them: %s', (markup, body) => {
  const { innerHTML } = parsePage(`<title>T</title>${markup}`).body
  if (typeof body === 'string') expect(innerHTML).toBe(body)
  else expect(innerHTML).toMatch(body)
})

test.each(['<p><font size=2>', '<div>', '<li><b>', '<tr><td>'])('a long book keeps its paragraphs after %s', tag => {
  const lines = Array.from({ length: 1000 }, (_, n) => (n % 100 ? `${tag}Line ${n}.` : `<h2><b>Chapter ${n}</b></h2>`))
  const text = htmlToText(lines.join('\n')).split('\n\n')
  expect([text.length, text[900], text[901]]).toEqual([1000, '# Chapter 900', 'Line 901.'])
})
