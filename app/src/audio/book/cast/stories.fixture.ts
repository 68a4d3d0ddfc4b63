/**
 * Three chapters in different manners. `speakers` names who says each quote, in reading order: '-' for the narrator,
 * and a question mark after those that the words alone don't tell for sure.
 */
export const stories = [
  {
    id: 'c1',
    title: 'The Lamp Room',
    text: `
Tessa Vane came down the ladder of the lighthouse with oil on her hands and no patience left. She had been up since four.

“The lamp is out,” she said.

Mr. Grant looked at his watch. He had kept the light at Corran Point for thirty-one years, and he had never once seen it dark.

“Out?” said Mr. Grant. “It can’t be out. I filled it myself.”

“Go up and look, then,” said Tessa.

“I will.”

“Take the stairs slowly.”

Mrs. Grant set the kettle down on the stove harder than she needed to. She wiped her hands on her apron.

“Nobody is going up there in this wind,” Mrs. Grant said. “Sit down, the pair of you, and eat something first.”

A knock came at the door: three slow blows, and then a fourth. Tessa opened it. An old man stood on the step with the rain running off his hat.

“I saw no light,” said the old man. “I thought you had all drowned.”

“Not yet,” said Mrs. Grant.

Harlow came in behind him, shaking the water from his coat. Rupert Harlow was the harbour master’s son, and he could not enter a room without telling it the news.

“There’s a ship on the bar,” Harlow cried. “The *Marianne*, out of Boston! She struck ten minutes ago.”

“How many aboard?” asked Tessa.

“Forty. Perhaps more.”

“Then what are we standing here for?”

Harlow grinned. “I was hoping you would say that,” he said.

* * *

They went down to the boats. The wind took the words out of their mouths, and for a long time nobody tried to speak. Tessa pulled at the oar until her shoulders burned. She counted the strokes and did not look at the sea.

Halfway out she turned to Rupert Harlow and said, “If we don’t come back, tell my mother I filled the lamp.”

“Tell her yourself,” said Harlow.
`,
    speakers: `-? mr-grant mr-grant tessa mr-grant? tessa? mrs-grant mrs-grant the-man the-man mrs-grant harlow harlow
      tessa harlow? tessa? harlow tessa? harlow`,
  },
  {
    id: 'c2',
    title: 'What Odile Knew',
    text: `
I have never liked trains. I like them less when they stop for no reason in the middle of a field.

‘It’s only a signal,’ I said.

Odile didn’t look up from her crossword. She had a way of not looking up that made one feel like furniture.

‘It’s not a signal,’ said Odile. ‘We passed the signal at Didcot. There’s somebody on the line.’

‘How can you possibly know that?’

‘Because the guard ran past the window.’

I leaned across her and looked out. The field was empty but for a grey horse. The guard was nowhere to be seen.

‘I don’t see anyone,’ I said.

‘You never do,’ said my friend.

The door of the compartment slid open, and Colonel Ashby put his head in. He was a large pink man with a small grey moustache.

‘Either of you a doctor?’ asked Colonel Ashby.

‘She’s a vet,’ I said.

‘Near enough,’ said the colonel, and he held the door for her.

Odile capped her pen. ‘Watch my bag,’ she told me. ‘And don’t finish the crossword.’

I finished the crossword. It took me forty minutes, and I got nine down wrong. When she came back her sleeves were wet to the elbow.

‘Well?’ I asked.

‘A cow,’ said Odile. ‘And a calf, as of ten minutes ago.’
`,
    speakers: '- odile odile -? odile? - odile? mr-ashby - the-colonel odile odile - odile odile',
  },
  {
    id: 'c3',
    title: 'Letters from the Estate',
    text: `
St. Ives, 3rd March 1888

My dear Edmund,

Your letter of 27 February came at 9.15 a.m. with £3 10s. owing on it, which I paid. Dr. Pell says the roof at No. 14 Baker St. will cost $1,250.50, or about £250, and that 2½ tons of slate must come by sea. I told him that 50% of that was too much.

Uncle Tobias is 81 and in rude health. He walked 5 km on Sunday in a −5°C frost, which is more than I did from 1860–1875.

Lady Ashcombe: “You will not sell the house.”

Dr. Pell: “Madam, the house will sell itself.”

That is the whole of what was said, I give you my word. They have not spoken since.

Chapter IV of your novel arrived, too. I liked Edward IX, & I liked the dog. It was Richard I could not bear.

Your affectionate sister,

Maud
`,
    speakers: 'mrs-ashcombe n-pell',
  },
]
