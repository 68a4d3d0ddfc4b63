// Whole books in several languages, made up of plain sentences, in the shapes that authors give their files.

interface Language {
  /** A chapter's heading as it is typed. */
  heading: (n: number) => string
  /** The first is short, and names no chapter. */
  sentences: string[]
  space: string
  contents: string
  /** What stands before the first heading is called so. */
  opening: string
}

const CHINESE = '一二三四五六七八九十'
const ARABIC = ['الأول', 'الثاني', 'الثالث', 'الرابع', 'الخامس', 'السادس', 'السابع', 'الثامن']
const RUSSIAN = ['первая', 'вторая', 'третья', 'четвёртая', 'пятая', 'шестая', 'седьмая', 'восьмая']
const GERMAN = ['Erstes', 'Zweites', 'Drittes', 'Viertes', 'Fünftes', 'Sechstes', 'Siebtes', 'Achtes']

export const LANGUAGES: Record<string, Language> = {
  German: {
    heading: n => `${GERMAN[n - 1]} Kapitel`,
    sentences: [
      'Es regnete.',
      'Der Wirt stellte die Lampe ins Fenster und sagte kein Wort.',
      'Am Kai lagen drei Kähne, und keiner wusste, wem sie gehörten.',
      'Sie ging z. B. jeden Abend hinunter zum Wasser und zählte die Lichter.',
      'Wer im Winter über den Fluss will, der nimmt besser das Pferd.',
    ],
    space: ' ',
    contents: 'Inhalt',
    opening: 'Anfang',
  },
  French: {
    heading: n => `Chapitre ${['premier', 'II', 'III', 'IV', 'V', 'VI', 'VII', 'VIII'][n - 1]}`,
    sentences: [
      'Il pleuvait.',
      'Le passeur posa la lampe sur le quai et ne dit plus rien.',
      'Trois barques attendaient là, et personne ne savait à qui elles étaient.',
      'Elle descendait chaque soir jusqu’à l’eau pour compter les lumières.',
      'Qui veut passer le fleuve en hiver fait mieux de prendre le cheval.',
    ],
    space: ' ',
    contents: 'Table des matières',
    opening: 'Début',
  },
  Russian: {
    heading: n => `Глава ${RUSSIAN[n - 1]}`,
    sentences: [
      'Шёл дождь.',
      'Паромщик поставил лампу на причал и больше не сказал ни слова.',
      'Там стояли три лодки, и никто не знал, чьи они.',
      'Каждый вечер она спускалась к воде и считала огни.',
      'Кто хочет перейти реку зимой, пусть лучше возьмёт лошадь.',
    ],
    space: ' ',
    contents: 'Оглавление',
    opening: 'Начало',
  },
  Chinese: {
    heading: n => `第${CHINESE[n - 1]}章 渡口`,
    sentences: [
      '下雨了。',
      '船夫把灯放在码头上，再也没有说话。',
      '那里停着三条船，谁也不知道是谁的。',
      '每天晚上她都走到水边去数那些灯火。',
      '冬天要过河的人，最好还是骑马。',
    ],
    space: '',
    contents: '目录',
    opening: '开篇',
  },
  Japanese: {
    heading: n => `第${n}話　渡し場`,
    sentences: [
      '雨だった。',
      '渡し守はランプを桟橋に置いて、それきり何も言わなかった。',
      'そこには舟が三艘あり、誰のものか誰も知らなかった。',
      '彼女は毎晩水辺まで下りて、灯りを数えた。',
      '冬に川を渡る者は、馬で行くほうがいい。',
    ],
    space: '',
    contents: '目次',
    opening: 'はじまり',
  },
  Hindi: {
    heading: n => `अध्याय ${n}`,
    sentences: [
      'बारिश हो रही थी।',
      'मल्लाह ने दीया घाट पर रखा और फिर कुछ नहीं कहा।',
      'वहाँ तीन नावें थीं और किसी को पता नहीं था कि वे किसकी हैं।',
      'वह हर शाम पानी तक जाती और रोशनियाँ गिनती।',
      'जो सर्दी में नदी पार करना चाहे वह घोड़ा ले ले।',
    ],
    space: ' ',
    contents: 'विषय सूची',
    opening: 'आरंभ',
  },
  Arabic: {
    heading: n => `الفصل ${ARABIC[n - 1]}`,
    sentences: [
      'كان المطر يهطل.',
      'وضع صاحب العبّارة المصباح على الرصيف ولم يقل شيئًا بعد ذلك.',
      'كانت هناك ثلاثة قوارب ولم يعرف أحد لمن هي.',
      'كانت تنزل كل مساء إلى الماء وتعدّ الأضواء.',
      'من أراد عبور النهر في الشتاء فليأخذ الحصان.',
    ],
    space: ' ',
    contents: 'المحتويات',
    opening: 'البداية',
  },
  Hebrew: {
    heading: n => `פרק ${n}`,
    sentences: [
      'ירד גשם.',
      'בעל המעבורת הניח את המנורה על הרציף ולא אמר עוד מילה.',
      'שלוש סירות עמדו שם, ואיש לא ידע של מי הן.',
      'מדי ערב ירדה אל המים וספרה את האורות.',
      'מי שרוצה לחצות את הנהר בחורף, מוטב שייקח את הסוס.',
    ],
    space: ' ',
    contents: 'תוכן העניינים',
    opening: 'פתיחה',
  },
}

/** Different from all others, so that a lost one shows. */
export function paragraphIn({ sentences, space }: Language, n: number) {
  const [first, ...others] = [1, 2, 3].map(at => sentences[1 + ((n * at) % (sentences.length - 1))])
  return n ? [first, `(${n})`, ...others].join(space) : sentences[0]
}

/** A book's chapters, each beginning with a very short paragraph. */
export const chaptersIn = (language: Language, count = 8, paragraphs = 20) =>
  Array.from({ length: count }, (_, n) => ({
    title: language.heading(n + 1),
    paragraphs: Array.from({ length: paragraphs }, (_, at) => paragraphIn(language, at)),
  }))
