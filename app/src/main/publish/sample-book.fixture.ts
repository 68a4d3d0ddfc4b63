import type { ChapterText } from '../../common/records/finding.ts'

/** With a word typed twice, a missing space, a slip for the proofread, and eyes that change colour. */
export const SAMPLE_BOOK = {
  title: 'The Salt Road',
  author: 'Mara Ellison',
  chapters: [
    {
      title: 'The Ferry',
      text: `Ferrymen never hurry, and Osric least of all. He stood at the the rail with his hands in his sleeves and let the fog decide when they would leave. Osric had green eyes, and kept them on the water.

"You could ask it to lift," said the girl with the basket.

"I did," he said. "It's *thinking* about it."`,
    },
    {
      title: 'Salt',
      text: `Morning found the boat in the middle of the estuary, and their was no wind and no shore. The girl had counted the sacks twice.Now there were forty-one.

* * *

By noon the forty-first sack was damp. By evening it had begun, very quietly, to hum.`,
    },
    {
      title: 'What the Tide Kept',
      text: `Nobody on the far side asked what they had carried. The customs man counted forty, wrote forty, and looked hard at the river until they had gone by.

Osric had brown eyes, and the look of a man who has paid a bill that he did not owe. "It was there," he said. "The tide keeps its own accounts."`,
    },
  ] as ChapterText[],
}
