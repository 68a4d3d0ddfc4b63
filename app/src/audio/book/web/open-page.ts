import { parsePage, selectFirst } from '../import/dom.ts'

const IN_HEAD = new Set('title meta link style script base noscript'.split(' '))

/** A web page as a document with a head and a body, whichever of their tags the page leaves out. */
export function openPage(html: string, url: string) {
  const bare = html.replace(/^\s*<!doctype[^<>]*>/i, '')
  const document = parsePage(/<html[\s>]/i.test(bare) ? bare : `<html>${bare}</html>`, url)
  const root = document.documentElement
  const { head } = document
  const body = selectFirst(root, 'body') ?? document.createElement('body')
  const loose = [...root.childNodes].filter(node => node !== head && node !== body)
  for (const node of loose) (IN_HEAD.has(node.nodeName.toLowerCase()) ? head : body).appendChild(node)
  head.after(body)
  return document
}
