// A short book with one of most things that the check finds.

export const FLAWED = {
  title: 'The Salt Crossing',
  summary:
    'A gentle mystery in British English. Ivo ferries forty sacks of salt across the estuary. The customs officer burns the ledger before witnesses.',
  chapters: [
    [
      'Chapter 1: Forty Sacks',
      `Ivo ferried forty sacks of salt across the estuary every Thursday. Nell’s eyes were grey, and they missed nothing that went aboard.

She counted the the sacks from the top of the steps while he stacked them. The tide was making, and the boat knocked against the piles.

“Forty.” she said.

There was a palpable chill on the water. Ivo pulled his cap down and took the oars, and the gas meter on the quay wall went on ticking behind them.`,
    ],
    [
      'Chapter 2: The Lighthouse',
      `Certainly! Here is the revised chapter.

Halfway over, the fog came down and took both banks away. The color went out of the reeds first, and then out of the water.

Nell’s eyes were brown, and she kept them on the sacks. A palpable silence lay over the boat.

He rowed on. The bell on the sandbank rang twice. He had never heard it ring twice before. It was enough.

Something shifted under the tarpaulin , and neither of them looked round. TK check the tide tables.`,
    ],
    [
      'Chapter 3: Forty-One',
      `On the far quay Mr. Gray counted forty-one sacks. He counted again with his pencil, and wrote the number in the ledger without a word.

Nell said nothing.`,
    ],
  ],
} as const
