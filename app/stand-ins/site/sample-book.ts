// A small book that is there from the start, so that a newcomer has something to read, to check and to record.

export const SAMPLE = {
  title: 'The Lamplighter’s Daughter',
  summary:
    'In a harbour town where the fog comes in every evening, Maren has lit the lamps with her father since she could carry the ladder. One night he does not come home, and every lamp on the north quay burns green. She has until the fog lifts to find out who asked the sea for a favour, and what it wants in return.',
  notes:
    'Maren Holt, sixteen, stubborn, counts things when she is afraid.\nTobias Holt, her father, the last lamplighter.\nOld Pell keeps the harbour books and lies about them.\nThe green lamps can only be put out by the person who lit them.',
  chapters: [
    {
      title: 'Forty-One Lamps',
      content: `There were forty-one lamps between the customs house and the end of the north quay, and Maren Holt could have lit them with her eyes shut.

She had done it once, on a dare, when she was eleven. Her father had walked behind her with one hand on the ladder and never said a word until the last wick caught. Then he had said, “Thirty-nine was low on oil,” and bought her a bun.

Tonight the fog had come early. It sat on the water like a cat on a letter, and it was not going to move for anybody.

“Father?” she called from the kitchen door.

His boots were gone from the step. So was the short ladder, the one he used when he did not want her to come. The kettle was still warm.

Maren counted the matches in the tin on the shelf. Yesterday there had been sixty. Now there were nineteen. Forty-one lamps, forty-one matches. He had gone out to light them all alone, two hours before dusk, and he had not left a note.

She took her coat from its hook. Then she took the nineteen matches too.`,
    },
    {
      title: 'Green',
      content: `The first lamp was burning green.

It was not the green of bottle glass, or of the moss behind the fish market. It was the green that lies under a wave just before it breaks. Maren stood below it and waited for it to turn yellow, as a sensible flame should, and it did not.

“You’ll want to go home, Miss Holt,” said somebody in the fog.

Old Pell came out of it a piece at a time: a stick, a hat, a long grey face. He kept the harbour books, and he had never in his life gone out after tea.

“Where is my father, Mr Pell?”

“Working, I should think.” He looked at her coat, at her boots, at the tin in her hand. He did not look at the lamp. “It’s only the oil. A bad barrel.”

“We fill them from forty-one cans,” said Maren. “It can’t be one barrel.”

Pell opened his mouth and closed it again. Behind him, one after another, all the way to the end of the quay, the lamps went on burning green.`,
    },
    {
      title: 'What the Harbour Book Said',
      content: `The harbour office smelled of ink and wet rope. Pell had locked the door, but he had locked it the way he did everything, in a hurry and not quite.

Maren put the book on the floor, struck the first of her nineteen matches and read.

Ships in, ships out. Herring, coal, oranges. On every page the same small careful hand. And then, on the last line of the last page, in ink that was still damp, four words that were not about ships at all.

One lamplighter, in return.

The match burned down to her fingers. She counted to ten, because it was better than shouting, and lit another.

There was a name beside the words, where the captain’s name should have been. It was not Pell’s. It was not her father’s, either.

It was her own.`,
    },
  ],
}
