import { expect, test } from 'vitest'
import { bookLanguage, bookTag } from './book-language.ts'

const SAMPLES = {
  de: 'Der alte Kapitän stand am Kai und wartete auf das Boot, das nicht kam. „Es ist zu spät“, sagte er, und die Frau nickte, weil sie es schon wusste. ',
  fr: 'Le vieux capitaine attendait sur le quai, et le bateau ne venait pas. « Il est trop tard », dit la femme, qui le savait depuis longtemps dans son cœur. ',
  es: 'El viejo capitán esperaba en el muelle y el barco no llegaba. «Es tarde», dijo la mujer, que lo sabía desde hacía tiempo y no quería decirlo a los otros. ',
  sv: 'Den gamle kaptenen stod på kajen och väntade på båten som inte kom. Det är för sent, sade hon, och han visste att det var sant men ville inte höra det. ',
  da: 'Den gamle kaptajn stod på kajen og ventede på båden, som ikke kom. Det er for sent, sagde hun, og han vidste, at det var sandt, men ville ikke høre det. ',
  ja: '古い船長は岸壁に立って、来ない船を待っていた。「もう遅いよ」と彼女は言った。彼もそれを知っていた。',
  zh: '老船长站在码头上，等着那艘没有来的船。“太晚了，”她说。他早就知道了，只是不愿意听。',
  ar: 'وقف القبطان العجوز على الرصيف ينتظر السفينة التي لم تأت. قالت المرأة: فات الأوان، وكانت الحقيقة واضحة. ',
  fa: 'ناخدای پیر روی اسکله ایستاده بود و منتظر کشتی بود که نمی‌آمد. زن گفت: دیگر دیر شده است، و او می‌دانست. ',
  ur: 'بوڑھا کپتان گھاٹ پر کھڑا اس جہاز کا انتظار کر رہا تھا جو نہیں آیا۔ عورت نے کہا: اب بہت دیر ہو گئی ہے، اور وہ جانتا تھا۔ ',
  he: 'הקברניט הזקן עמד על הרציף וחיכה לספינה שלא באה. מאוחר מדי, אמרה האישה, והוא ידע שהיא צודקת. ',
  el: 'Ο γέρος καπετάνιος στεκόταν στην αποβάθρα και περίμενε το πλοίο που δεν ερχόταν. Είναι αργά, είπε η γυναίκα. ',
  fi: 'Vanha kapteeni seisoi laiturilla ja odotti venettä, joka ei tullut. ”On liian myöhäistä”, sanoi nainen, ja mies tiesi sen, mutta katseli silti merelle päin. ',
  et: 'Vana kapten seisis kail ja ootas paati, mis ei tulnud. On liiga hilja, ütles naine, ja mees teadis seda, aga vaatas ikka merele. ',
  tr: 'Yaşlı kaptan iskelede durmuş, gelmeyen tekneyi bekliyordu. “Artık çok geç,” dedi kadın. Adam bunu biliyordu ama yine de uzun süre denize baktı ve sustu. ',
  en: 'The old captain stood on the quay and waited for the boat that was not coming. “It is too late,” said the woman, and he knew that she was right. ',
}
const chapter = (text: string) => text.repeat(4)

// Danish is known, so that it is not taken for Norwegian or Swedish; where two are as likely, nothing is told.
test.each(Object.entries(SAMPLES).filter(([code]) => code !== 'da'))('a book in %s', (code, text) => {
  expect(bookLanguage([chapter(text), chapter(text)])).toBe(code)
})

test.each([
  ['a neighbour of Swedish', [chapter(SAMPLES.da)]],
  [
    'Pashto, which is no Persian',
    ['زوړ کپتان په بندر ولاړ و او د هغې بېړۍ په تمه و چې نه راتله. ښځې وویل چې ډېر ناوخته دی. '.repeat(4)],
  ],
  [
    'Yiddish, which is no Hebrew',
    ['דער אַלטער קאַפּיטאַן איז געשטאַנען אויפֿן ברעג און געוואַרט אויף דער שיף וואָס איז נישט געקומען. '.repeat(4)],
  ],
  ['chapters in two languages', [chapter(SAMPLES.en), chapter(SAMPLES.de)]],
  ['a few words', ['Die Hard']],
  ['no chapters', []],
])('nothing is told of %s', (_, chapters) => expect(bookLanguage(chapters)).toBe(''))

test('a letter or some poems in another language don’t change the book’s', () => {
  const among = (...codes: (keyof typeof SAMPLES)[]) => bookLanguage(codes.map(code => chapter(SAMPLES[code])))
  expect(among('fr', 'fr', 'de', 'fr', 'de')).toBe('fr')
  expect(among('de', 'de', 'en', 'de')).toBe('de')
  expect(among('en', 'es', 'en')).toBe('en')
  // Neither is English, which an unsure one would be taken for.
  expect(among('de', 'fr')).toBe('de')
})

test('chapters too short to tell it tell it together', () => {
  expect(bookLanguage(Array.from({ length: 4 }, () => SAMPLES.zh))).toBe('zh')
  expect(bookLanguage([SAMPLES.de, SAMPLES.en, SAMPLES.fr, SAMPLES.es])).toBe('')
})

test('one story that tells it alone is not the language of the short ones around it', () => {
  const stories = Array.from({ length: 24 }, () => SAMPLES.fr)
  const among = (at: number) => bookLanguage(stories.with(at, chapter(SAMPLES.ar)))
  expect([0, 6, 12, 23].map(among)).toEqual(['fr', 'fr', 'fr', 'fr'])
})

test.each([
  ['da', 'Hun satte sig efter ham'],
  ['no', 'Hun satte seg etter ham'],
])('a few words tell Danish from Norwegian: %s', (code, words) => {
  expect(bookLanguage([chapter(`${words}. ${SAMPLES.da}`)])).toBe(code)
})

test('Afrikaans is not taken for Dutch', () => {
  const text =
    'Die brief het in die oggend gekom, en sy het dit op die tafel laat lê omdat sy nie geweet het wat dit was nie. '
  expect(bookLanguage([chapter(text)])).toBe('af')
})

test('Chinese is told apart by its letters', () => {
  const taiwan = '老船長站在碼頭上，等著那艘沒有來的船。「太晚了，」她說。他早就知道了，只是不願意聽。'
  expect([taiwan, SAMPLES.zh, SAMPLES.ja].map(text => bookTag([chapter(text)]))).toEqual(['zh-Hant', 'zh', 'ja'])
  // A word of Japanese makes no Japanese of it.
  expect(bookTag([chapter(taiwan), `${chapter(taiwan)}「さようなら。」`])).toBe('zh-Hant')
  const cast = '山田太郎、高校二年生。野球部の主将。鈴木花子、同級生、新聞部の部長。'
  expect(bookTag([chapter(cast), chapter(SAMPLES.ja)])).toBe('ja')
})
