/** One small book, written for the tests of the importer and set in the forms that real tools write. */
export const STORY = {
  title: 'The Salt Road',
  author: 'Mara Ellison',
  chapters: [
    {
      title: 'Chapter 1: The Ferry',
      paragraphs: [
        'Ferrymen never hurry, and Osric least of all. He stood at the rail with his hands in his sleeves and let the fog decide when they would leave.',
        '“You could ask it to lift,” said the girl with the basket.',
        '“I did,” he said. “It’s thinking about it.”',
        'She laughed at that—a short, surprised sound—and sat down on the salt sacks to wait. Behind them the café on the quay put out its lamp, and the last of the town went grey and was gone.',
      ],
    },
    {
      title: 'Chapter 2: Salt',
      paragraphs: [
        'Morning found the boat in the middle of the estuary with no wind and no shore. The girl had counted the sacks twice. There had been forty at the quay; now there were forty-one.',
        'Osric would not look at the new one. He gave her bread and half an onion and told her about his brother, who had walked the salt road in the year of the long frost and come back speaking to nobody.',
        '* * *',
        'By noon the forty-first sack was damp. By evening it had begun, very quietly, to hum.',
      ],
    },
    {
      title: 'Chapter 3: What the Tide Kept',
      paragraphs: [
        'Nobody on the far side asked what they had carried. The customs man counted forty, wrote forty, and looked hard at the river until they had gone by.',
        '“Then it was never there,” said the girl, when the carts were out of hearing.',
        'Osric turned up his collar. He had the look of a man who has paid a bill that he did not owe, and would pay it again. “It was there,” he said. “The tide keeps its own accounts.”',
      ],
    },
  ],
}

/**
 * The ampersand has to go first; the other way round, a less-than sign would become '&lt;' and
 * then '&amp;lt;'. Quotes are left alone, so the result suits the text between tags but not an
 * attribute's value.
 */
export const xml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

/** A paragraph broken at about 70 characters, as e-texts are. */
export function wrapped(text: string, width = 70) {
  // Starts with one empty line, so that the last line can be read at once and an empty text gives
  // a single empty line.
  const lines = ['']
  for (const word of text.split(' ')) {
    const line = lines.at(-1)!
    // The 1 is the space between. At width 60, a line of 55 takes a word of 4 and is then full,
    // while a word of 5 starts a new line. A word longer than the width stays whole on its own
    // line, and the check for an empty line keeps such a first word from leaving a blank above it.
    if (line && line.length + 1 + word.length > width) lines.push(word)
    else lines[lines.length - 1] = line ? `${line} ${word}` : word
  }
  return lines
}
