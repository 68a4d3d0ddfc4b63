// Makes the samples of the suite's own voices with espeak-ng, as placeholders until the real ones are recorded:
//   npx tsx app/stand-ins/voice/make-starters.ts
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { speakWords } from './sound.ts'
import type { Speaker } from './speakers.ts'
import { writeTake } from './take-file.ts'

const folder = fileURLToPath(new URL('../../resources/voices', import.meta.url))

interface Starter {
  card: { name: string; label: string; gender: string; accent: string; age: string; description: string }
  speaker: Speaker
  /** A short scene, as the current set of samples has it. */
  scene: string
  /** A plain passage, as the first set had it. */
  passage: string
}

const STARTERS: Starter[] = [
  {
    card: {
      name: 'everett',
      label: 'Everett',
      gender: 'male',
      accent: 'American',
      age: 'fifties',
      description: 'Low, warm and unhurried; at home in any story',
    },
    speaker: { accent: 'en-us', variant: 'm3', pitch: 36, hz: 100 },
    scene:
      'The door was open. It had never been open before. “Who’s there?” he asked, and the whole house seemed to hold its breath. Then, on the stairs, a board creaked.',
    passage:
      'The ferry left at seven, as it had every morning for forty years. The water was calm, and the town behind it grew small and then was gone.',
  },
  {
    card: {
      name: 'taylorson',
      label: 'Taylorson',
      gender: 'male',
      accent: 'British',
      age: 'thirties',
      description: 'Clear and lively, with a dry edge',
    },
    speaker: { accent: 'en-gb-x-rp', variant: 'm7', pitch: 52, hz: 118 },
    scene:
      '“You said the bridge would hold!” The rope snapped, and he caught her sleeve. “I said it might,” she told him. Below them the river roared, white and very far down.',
    passage:
      'There are two roads to the village. The short one goes over the hill, and the long one follows the river, past the mill and the old stone barns.',
  },
  {
    card: {
      name: 'celeste',
      label: 'Celeste',
      gender: 'female',
      accent: 'American',
      age: 'thirties',
      description: 'Bright and gentle, close to the listener',
    },
    speaker: { accent: 'en-us', variant: 'f2', pitch: 48, hz: 195 },
    scene:
      'She read the letter twice and laughed out loud. “He’s alive,” she said, to nobody, to the kettle, to the rain. “He’s alive, and he still can’t spell my name.”',
    passage:
      'In the garden behind the library there is a pear tree. Nobody knows who planted it, but every autumn the whole street comes to pick the fruit.',
  },
]

mkdirSync(folder, { recursive: true })
for (const { card, speaker, scene, passage } of STARTERS)
  for (const [stem, text] of [
    [card.name, scene],
    [`${card.name}.v1`, passage],
  ]) {
    const samples = await speakWords({ text, speaker, speed: 1, seed: 0 })
    writeTake(join(folder, `${stem}.wav`), samples, { heard: text, speaker })
    writeFileSync(join(folder, `${stem}.txt`), `${text}\n`)
  }
writeFileSync(
  join(folder, 'starter.json'),
  `${JSON.stringify(
    STARTERS.map(({ card }) => card),
    null,
    1,
  )}\n`,
)
