import { expect, test } from 'vitest'
import { tokensIn } from './token-count.ts'

/** Characters a token, as a common writer's vocabulary has them in prose. */
test.each([
  [
    'English',
    4.5,
    'The rain had not stopped since Tuesday, and the café was empty but for an old man who counted his coins. “You’re late,” he said — and smiled.',
  ],
  [
    'German',
    2.9,
    'Der Regen hatte seit Dienstag nicht aufgehört, und das Gasthaus war leer bis auf einen alten Mann, der seine Münzen zählte. „Du kommst spät“, sagte er und lächelte.',
  ],
  [
    'Russian',
    2.1,
    'Дождь не прекращался со вторника, и в кафе не было никого, кроме старика, который считал свои монеты. «Ты опоздал», — сказал он и улыбнулся.',
  ],
  ['Chinese', 1.6, '雨从星期二起就没有停过，咖啡馆里空无一人，只有一位老人在数他的硬币。“你迟到了，”他微笑着说。'],
  [
    'Japanese',
    0.8,
    '火曜日から雨は降り続いていて、喫茶店には硬貨を数えている老人のほかに誰もいなかった。「遅かったね」と彼は微笑んで言った。',
  ],
  ['Hebrew', 2.4, 'הגשם לא פסק מאז יום שלישי, ובית הקפה היה ריק מלבד איש זקן שספר את המטבעות שלו. "איחרת", אמר וחייך.'],
  [
    'Arabic',
    2.7,
    'لم يتوقف المطر منذ يوم الثلاثاء، وكان المقهى خاليا إلا من رجل عجوز يعد نقوده. قال مبتسما: «لقد تأخرت».',
  ],
  ['Thai', 1.75, 'ฝนตกไม่หยุดตั้งแต่วันอังคาร ร้านกาแฟว่างเปล่า มีเพียงชายชราคนหนึ่งนั่งนับเหรียญของเขา “คุณมาสาย” เขาพูดแล้วยิ้ม'],
  [
    'Greek with its old accents',
    1.1,
    'μῆνιν ἄειδε θεὰ Πηληϊάδεω Ἀχιλῆος οὐλομένην, ἣ μυρί᾽ Ἀχαιοῖς ἄλγε᾽ ἔθηκε, πολλὰς δ᾽ ἰφθίμους ψυχὰς Ἄϊδι προΐαψεν ἡρώων.',
  ],
])('%s is measured by what it costs the writer', (_, charsPerToken, text) => {
  const estimate = text.length / tokensIn(text)
  // Never far above the truth, which would end in a refusal; nor so far below that half a chapter is called too long.
  expect(estimate / charsPerToken).toBeGreaterThan(0.75)
  expect(estimate / charsPerToken).toBeLessThan(1.25)
})
