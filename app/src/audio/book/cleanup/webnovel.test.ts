import { expect, test } from 'vitest'
import { isNote, namesSite, stripWebNovel } from './webnovel.ts'

test.each([
  ['n o v e l f u l l', true],
  ['read it at ɴᴏᴠᴇʟғᴜʟʟ now', true],
  ['n/0/v/e/l/f/u/l/l', true],
  ['𝐧𝐨𝐯𝐞𝐥𝐟𝐮𝐥𝐥', true],
  ['NovelFull.com', true],
  ['It was a novel full of storms.', false],
  ['They met on the royal road.', false],
])('a site’s name in %j: %s', (text, found) => expect(namesSite(text)).toBe(found))

test.each([
  ['Translator: Lin  Editor: Moss', true],
  ['A/N: sorry for the late chapter', true],
  ['Translator’s Note', true],
  ['(Author’s thoughts)', true],
  ['Unauthorized use: this story is on Amazon without the author’s consent.', true],
  ['Read the latest chapters at n0velfull', true],
  ['« Previous | Table of Contents | Next Chapter »', true],
  ['Comments (12)', true],
  ['Comments', false],
  ['Vote with your power stones, please!', true],
  ['© 2019 Lin Moss', true],
  ['Raw-boned and tired, he climbed the last stair.', false],
  ['The editor looked up from the page.', false],
  ['He gave her the ticket and went home.', false],
  ['', false],
])('%j is a note: %s', (text, note) => expect(isNote(text)).toBe(note))

test.each([
  'She put the book down and lifted her eyes to his.',
  '“The book was stolen,” he said.',
  '‘I don’t know. This book was stolen. Ask him,’ she said.',
  '— Buy me a coffee, please, she said.',
  'The race was sponsored by the mayor.',
  'They were taken up the Amazon by night.',
  'She read the next chapter aloud. This book was dull.',
  'Kofi offered to buy me a coffee and cheer me up.',
  'Cleaner by far, the room was hers.',
  'Translation: he was out of money.',
  'Copyright law was his trade.',
  '“Join my Discord server,” Tim wrote.',
  'The Discord server went quiet at nine.',
  'She put two more chapters on Patreon.',
  'Mum found my Patreon!',
  'Someone posted the Discord link in the school chat.',
  'Tim checks the Discord server. My father is on it.',
  'The cat has a Patreon!',
  'The worst part is the Discord server.',
  'What is a Discord server doing here?',
  'The video is up on Patreon!',
  'Head down, Mia types into the Discord server.',
  'Pr---t hat für mich auch keinen Reiz mehr, seit –«',
  'Editor: Deadline is Friday.',
  'He had to give her the golden ticket.',
])('story stays: %s', text => expect(stripWebNovel(text)).toMatchObject({ text, removed: 0 }))

test.each([
  'This story has been stolen from its home.',
  'The tale has been illicitly lifted; should you spot it on Amazon, report the violation.',
  'The story has been stolen. If you see it on Amazon, tell the author.',
  'Stolen novel; please report.',
  'Sponsored by Lin Moss',
  'Translation: Lin',
  'Copyright Lin Moss',
  'If you enjoyed it, leave a review!',
  'Creation is hard, cheer me up!',
  'Buy me a coffee.',
  'Support me on Patreon',
  'Patreon is 15 chapters ahead.',
  'If you’re interested, my Patreon is 10 chapters ahead.',
  'Patreon link below!',
  'Next chapter is already up on Patreon.',
  'The rest of this arc is on Patreon.',
  'Come hang out on our Discord server!',
  'We have a Discord server!',
  'Los próximos capítulos ya están en Patreon.',
  'Soutenez-moi sur Patreon !',
  'Discord server: lin-moss',
])('a note goes: %s', text => expect(stripWebNovel(text).text).toBe(''))

test('takes out only what is no story', () => {
  const text = [
    'Translator: Lin',
    'He bowed [T/N: a full bow, to the floor] and left.',
    'He bowed [as the old do] and left.',
    'The rain went on for nine days. Read the latest chapters on novelfull.com! Nobody slept.',
    'Now he slept well. Join our Discord!',
    '',
    'Next Chapter',
  ]
  expect(stripWebNovel(text.join('\n'))).toEqual({
    text: [
      'He bowed and left.',
      'He bowed [as the old do] and left.',
      'The rain went on for nine days. Nobody slept.',
      '',
    ].join('\n'),
    removed: 5,
    samples: [
      'Translator: Lin',
      '[T/N: a full bow, to the floor]',
      'Read the latest chapters on novelfull.com!',
      'Now he slept well. Join our Discord!',
      'Next Chapter',
    ],
  })
  expect(stripWebNovel('Now he slept very well. Join our Discord!').text).toBe('Now he slept very well.')
})
