// What a book's parts are called in the languages that books are read and translated in. English has finer rules of its
// own, in headings.ts.
import { beginsLarge, countWords, endsSentence } from './every-script.ts'

interface Language {
  /** What may stand with a number: chapter, part, book. */
  names: string
  /** Numbers and places in words: one, first. */
  numbers: string
  /** Greater ones that only count behind the name: "Bölüm Yirmi" is a chapter, "Yirmi kitap" are twenty books. */
  behind?: string
}

const LANGUAGES: Language[] = [
  // German
  {
    names: 'kapitel|teil|buch|band|akt|aufzug|brief',
    numbers:
      'eins|zwei|drei|vier|fünf|sechs|sieben|acht|neun|zehn|elf|zwölf|\\p{L}+zehn|\\p{L}+zig|(?:erst|zweit|dritt|viert|' +
      'fünft|sechst|sieb(?:en)?t|acht|neunt|zehnt|elft|zwölft|\\p{L}+zehnt|\\p{L}+zigst|\\p{L}*drei(?:ß|ss)igst|letzt)e[rs]?',
    behind: '\\p{L}*drei(?:ß|ss)ig|hundert',
  },
  // French
  {
    names: 'chapitre|partie|livre|tome|acte|lettre',
    numbers:
      'un|deux|trois|quatre|cinq|six|sept|huit|neuf|dix(?:-\\p{L}+)?|onze|douze|treize|quatorze|quinze|seize|' +
      'vingt(?:[- ]\\p{L}+){0,2}|premi(?:er|ère)|seconde?|\\p{L}+ième|derni(?:er|ère)',
    behind:
      '(?:trente|quarante|cinquante|soixante|quatre-vingts?|cent)(?:(?:[- ]et)?[- ](?:une?|deux|trois|quatre|cinq|six|sept|huit|' +
      'neuf|dix(?:-\\p{L}+)?|onze|douze|treize|quatorze|quinze|seize))?',
  },
  // Spanish, Portuguese
  {
    names: 'capítulo|capitulo|parte|libro|livro|tomo|acto|ato|carta',
    numbers:
      'uno|dos|tres|cuatro|cinco|seis|siete|ocho|nueve|diez|once|doce|trece|catorce|quince|veinte|um|dois|três|quatro|' +
      'sete|oito|nove|dez|onze|doze|(?:prim(?:er|eir)|segund|terc(?:er|eir)|cuart|quart|quint|sext|s[ée]ptim|sétim|' +
      'octav|oitav|noven|non|d[ée]cim|[úu]ltim)[oa]?',
    behind:
      'treze|quatorze|dieci(?:s[ée]is|siete|ocho|nueve)|dez[ae](?:sseis|ssete|nove)|dezoito|veinti\\p{L}+|' +
      '(?:treinta|cuarenta|cincuenta|sesenta|setenta|ochenta|noventa|vinte|trinta|quarenta|cinquenta|sessenta|oitenta)' +
      '(?: [ye] (?:um|un[oa]?|uma|d[oó]s|dois|duas|tr[eê]s|cuatro|quatro|cinco|s[eé]is|siete|sete|ocho|oito|nueve|nove))?|cien|cem|' +
      '(?:und|duod)[ée]cim[oa]|d[ée]cim[oa] ?\\p{L}+[oa]|\\p{L}+[ée]sim[oa](?: \\p{L}+[oa])?',
  },
  // Italian
  {
    names: 'capitolo|parte|libro|atto|lettera',
    numbers:
      'uno|due|tre|quattro|cinque|sei|sette|otto|nove|dieci|undici|dodici|(?:prim|second|terz|quart|quint|sest|settim|' +
      'ottav|non|(?:un|duo)?decim|ultim|\\p{L}+esim)[oa]',
    behind:
      '(?:tre|quattor|quin|se)dici|dici(?:assette|otto|annove)|cento|' +
      '(?:venti?|(?:trent|quarant|cinquant|sessant|settant|ottant|novant)a?)(?:uno|due|tr[eé]|quattro|cinque|sei|sette|otto|nove)?',
  },
  // Dutch
  {
    names: 'hoofdstuk|deel|boek|bedrijf',
    numbers:
      'een|één|twee|drie|vier|vijf|zes|zeven|acht|negen|tien|elf|twaalf|\\p{L}+tien|eerste|derde|achtste|' +
      '(?:twee|vier|vijf|zes|zeven|negen|tien|elf|twaalf|\\p{L}+tien)de|\\p{L}+tigste|laatste',
    behind: '(?:\\p{L}+[eë]n)?(?:twin|der|veer|vijf|zes|zeven|tach|negen)tig|honderd',
  },
  // Swedish
  {
    names: 'kapitel|kapitlet|del|bok|akt',
    numbers:
      'ett|två|tre|fyra|fem|sex|sju|åtta|nio|tio|elva|tolv|första|andra|tredje|fjärde|femte|sjätte|sjunde|åttonde|nionde|' +
      'tionde|elfte|tolfte|sista|\\p{L}+tonde|tjugonde|\\p{L}+tionde|' +
      '(?:tjugo|\\p{L}+tio)(?:första|andra|tredje|fjärde|femte|sjätte|sjunde|åttonde|nionde)',
    behind:
      '(?:tret|fjor|fem|sex|sjut|ar|nit)ton|(?:tjugo|trettio|fyrtio|femtio|sextio|sjuttio|åttio|nittio)' +
      '(?:ett|två|tre|fyra|fem|sex|sju|åtta|nio)?|hundra',
  },
  // Polish
  {
    names: 'rozdział|część|księga|tom|akt',
    numbers:
      'jeden|dwa|trzy|cztery|pięć|sześć|siedem|osiem|dziewięć|dziesięć|(?:\\p{L}+dzie(?:st|siąt)[ya] )?(?:pierwsz|drug|' +
      'trzec|czwart|piąt|szóst|siódm|ósm|dziewiąt|\\p{L}*dziesiąt|\\p{L}+nast|\\p{L}+dziest|setn|ostatn)(?:y|a|i|ia)',
    behind:
      '\\p{L}+naście|(?:dwadzieścia|trzydzieści|czterdzieści|\\p{L}+dziesiąt)' +
      '(?: (?:jeden|dwa|trzy|cztery|pięć|sześć|siedem|osiem|dziewięć))?|sto',
  },
  // Russian, Ukrainian
  {
    names: 'глава|часть|книга|том|действие|письмо|розділ|частина|дія|лист',
    numbers:
      'один|одна|два|две|дві|три|четыре|чотири|пять|шесть|шість|семь|сім|восемь|вісім|девять|десять|' +
      '(?:(?:двадцат[ьи]|двадцять|тридцат[ьи]|тридцять|сорок|\\p{L}+десят|девяносто|сто) )?(?:перв|перш|втор|друг|' +
      "трет|четв[её]рт|п['’ʼ]?ят|шест|шост|седьм|сьом|восьм|дев['’ʼ]?ят|десят|\\p{L}+надцят|\\p{L}+надцат|двадцат|" +
      'двадцят|тридцат|тридцят|сороков|\\p{L}+десят|последн|останн)(?:ый|ий|ій|ой|ая|ья|яя|ое|ье|ее|а|я|є|е)',
    behind:
      '\\p{L}+надцать|\\p{L}+надцять|(?:двадцать|двадцять|тридцать|тридцять|сорок|\\p{L}+десят|девяносто|сто)' +
      '(?: (?:один|одна|два|две|дві|три|четыре|чотири|пять|шесть|шість|семь|сім|восемь|вісім|девять))?',
  },
  // Turkish, whose ı is an i here
  {
    names: 'bölüm|kisim|kitap|cilt|perde',
    numbers:
      'bir|iki|üç|dört|beş|alti|yedi|sekiz|dokuz|on(?: \\p{L}+)?|(?:on )?(?:birinci|ikinci|üçüncü|dördüncü|beşinci|altinci|' +
      'yedinci|sekizinci|dokuzuncu)|onuncu|son|(?:yirm|otuz|kirk|ell|altmiş|yetmiş|seksen|doksan|yüz)(?:inci|uncu|üncü)|' +
      '(?:yirmi|otuz|kirk|elli|altmiş|yetmiş|seksen|doksan|yüz) \\p{L}+[iuü]nc[iuü]',
    behind:
      '(?:yirmi|otuz|kirk|elli|altmiş|yetmiş|seksen|doksan|yüz)(?: (?:bir|iki|üç|dört|beş|alti|yedi|sekiz|dokuz))?',
  },
  // Indonesian
  {
    names: 'bab|bagian|buku|babak',
    numbers:
      'satu|dua|tiga|empat|lima|enam|tujuh|delapan|sembilan|sepuluh|sebelas|\\p{L}+ belas|pertama|' +
      'ke(?:satu|dua|tiga|empat|lima|enam|tujuh|delapan|sembilan|sepuluh)|terakhir',
    behind:
      '(?:dua|tiga|empat|lima|enam|tujuh|delapan|sembilan) puluh(?: (?:satu|dua|tiga|empat|lima|enam|tujuh|delapan|sembilan))?',
  },
  // Hindi
  {
    names: 'अध्याय|भाग|खंड|खण्ड|परिच्छेद|अंक',
    numbers:
      'एक|दो|तीन|चार|पाँच|पांच|छह|छः|सात|आठ|नौ|दस|पहला|दूसरा|तीसरा|चौथा|छठा|प्रथम|द्वितीय|तृतीय|चतुर्थ|[\\p{L}\\p{M}]+वा[ँं]|अंतिम',
    behind: 'ग्यारह|बारह|तेरह|चौदह|पंद्रह|पन्द्रह|सोलह|सत्रह|अठारह|[\\p{L}\\p{M}]+[ीई]स|उनचास|पचास|सौ',
  },
  // Arabic
  {
    names: 'الفصل|فصل|الباب|الجزء|القسم|الكتاب',
    numbers:
      '(?:ال(?:أول|اول|أولى|اولى|ثاني|ثانية|ثالث|ثالثة|رابع|رابعة|خامس|سادس|سابع|ثامن|تاسع|عاشر|حادي|أخير|اخير)ة?)(?: عشرة?)?|' +
      '(?:ال(?:واحد|حادي|ثاني|ثالث|رابع|خامس|سادس|سابع|ثامن|تاسع)ة? و ?)?ال(?:عشر|ثلاث|[أا]ربع|خمس|ست|سبع|ثمان|تسع)(?:ون|ين)|' +
      'الم[ائ]ئ?ة',
    behind: '(?:رقم )?(?:\\p{Nd}{1,4}|\\(\\p{Nd}{1,4}\\))',
  },
  // Danish, Norwegian
  {
    names: 'kapitel|kapittel|kapitlet|del|delen|bog|bok|bind|akt|brev',
    numbers:
      'en|et|ett|to|tre|fire|fem|seks|syv|sju|otte|åtte|ni|ti|elleve|tolv|første|anden|andet|andre|tredje|fjerde|femte|' +
      'sjette|\\p{L}+ende|(?:\\p{L}+og)?tredivte|(?:tjue|\\p{L}+ti)(?:første|andre|tredje|fjerde|femte|sjette)|ellevte|' +
      'tolvte|sidste|siste',
    behind:
      '(?:tret|fjor|fem|seks|syt|at|nit)ten|(?:\\p{L}+og)?(?:tyve|tredive|fyrre|halvtreds|tres|halvfjerds|firs|halvfems)|' +
      '(?:tjue|tretti|førti|femti|seksti|sytti|åtti|nitti)(?:en|ett|to|tre|fire|fem|seks|sju|syv|åtte|ni)?|hundre(?:de)?',
  },
  // Finnish
  {
    names: 'luku|osa|kirja|näytös|kirje',
    numbers:
      'yksi|kaksi|kolme|neljä|viisi|kuusi|seitsemän|kahdeksan|yhdeksän|kymmenen|\\p{L}+toista|ensimmäinen|toinen|kolmas|' +
      'neljäs|viides|kuudes|seitsemäs|kahdeksas|yhdeksäs|\\p{L}*kymmenes(?:\\p{L}+)?|viimeinen',
    behind: '\\p{L}+kymmentä(?:yksi|kaksi|kolme|neljä|viisi|kuusi|seitsemän|kahdeksan|yhdeksän)?|sata',
  },
  // Czech, Slovak
  {
    names: 'kapitola|část|časť|kniha|díl|diel|svazek|dějství|dejstvo|dopis',
    numbers:
      'jedna|jeden|dva|dvě|dve|tři|tri|čtyři|štyri|pět|päť|šest|šesť|sedm|sedem|osm|osem|devět|deväť|deset|desať|' +
      '(?:prvn|prv|druh|třet|tret|čtvrt|štvrt|pát|piat|šest|šiest|sedm|siedm|osm|ôsm|devát|deviat|desát|desiat|' +
      '\\p{L}+náct|\\p{L}+nást|\\p{L}+(?:cát|esát|dsiat|desiat)|posledn)[íiýyáaée](?: \\p{L}+[íiýyáaé])?',
    behind:
      '\\p{L}+náct|\\p{L}+násť|(?:\\p{L}+cet|\\p{L}+desát|\\p{L}+dsať|\\p{L}+desiat)(?: (?:jedna|jeden|dva|dvě|dve|tři|tri|čtyři|štyri|' +
      'pět|päť|šest|šesť|sedm|sedem|osm|osem|devět|deväť))?|sto',
  },
  // Hungarian
  {
    names: 'fejezet|rész|könyv|kötet|felvonás|levél',
    numbers:
      'egy|két|kettő|három|négy|öt|hat|hét|nyolc|kilenc|tíz|első|második|harmadik|negyedik|ötödik|hatodik|hetedik|' +
      'nyolcadik|kilencedik|tizedik|(?:tizen|huszon|harminc|negyven|ötven|hatvan|hetven|nyolcvan|kilencven)\\p{L}*dik|' +
      'huszadik|századik|utolsó',
    behind:
      'húsz|(?:tizen|huszon|harminc|negyven|ötven|hatvan|hetven|nyolcvan|kilencven)(?:egy|kettő|három|négy|öt|hat|hét|nyolc|' +
      'kilenc)?|száz',
  },
  // Romanian
  {
    names: 'capitolul|partea|cartea|volumul|actul|scrisoarea',
    numbers:
      'unu|doi|trei|patru|cinci|șase|şase|șapte|şapte|opt|nouă|zece|unsprezece|doisprezece|întâi|întâia|întîi|prima|primul|' +
      'al? \\p{L}+(?:lea|a)(?: [șş]i \\p{L}+(?:lea|a))?',
    behind:
      '\\p{L}+sprezece|\\p{L}+zeci(?: [șş]i (?:unu|doi|trei|patru|cinci|[șş]ase|[șş]apte|opt|nouă))?|al? \\p{L}+zeci [șş]i \\p{L}+a|o sută',
  },
  // Vietnamese
  {
    names: 'chương|phần|hồi|quyển|tập|màn',
    numbers: 'một|hai|ba|bốn|năm|sáu|bảy|bẩy|tám|chín|mười(?: \\p{L}+)?|thứ \\p{L}+(?: \\p{L}+)?|cuối',
    behind: '(?:hai|ba|bốn|năm|sáu|bảy|bẩy|tám|chín) mươi(?: (?:mốt|hai|ba|bốn|tư|lăm|năm|sáu|bảy|tám|chín))?',
  },
  // Greek, without its accents
  {
    names: 'κεφαλαιο|μερος|βιβλιο|τομος|πραξη|γραμμα|επιστολη',
    numbers:
      '[α-ω]|ενα|δυο|τρια|τεσσερα|πεντε|εξι|επτα|εφτα|οκτω|οχτω|εννεα|εννια|δεκα|εντεκα|δωδεκα|(?:πρωτ|δευτερ|τριτ|τεταρτ|' +
      'πεμπτ|εκτ|εβδομ|ογδο|ενατ|δεκατ|ενδεκατ|δωδεκατ|εικοστ|τελευται)(?:ος?|η|α)(?: \\p{L}+)?',
    behind:
      'δεκα\\p{L}+|(?:εικοσι|τριαντα|σαραντα|πενηντα|εξηντα|εβδομηντα|ογδοντα|ενενηντα)(?: (?:ενα|δυο|τρια|τεσσερα|πεντε|εξι|' +
      'επτα|εφτα|οκτω|οχτω|εννεα|εννια))?|εκατο|(?:δεκατ|\\p{L}+οστ)(?:ος?|η|α)(?: \\p{L}+)?',
  },
  // Hebrew
  {
    names: 'פרק|הפרק|חלק|החלק|ספר|הספר|כרך|שער|השער|מערכה|המערכה|מכתב|המכתב',
    numbers:
      '[א-ת]|י[א-ט]|ט[וז]|כ[א-ט]?|ה?(?:ראשון|ראשונה|שני|שנייה|שניה|(?:שליש|רביע|חמיש|ששי?|שיש|שביע|שמינ|תשיע|עשיר)ית?|' +
      'אחרון|אחרונה)|(?:אחד|אחת|שניים|שתיים|שנים|שתים|שלושה?|ארבעה?|חמישה|חמש|שישה|שש|שבעה?|שמונה|תשעה?|עשרה?)(?: עשרה?)?',
    behind:
      'ה?(?:עשרים|שלושים|ארבעים|חמישים|שישים|ששים|שבעים|שמונים|תשעים)(?: ו(?:אחד|אחת|שניים|שתיים|שנים|שתים|שלושה?|ארבעה?|' +
      'חמישה|חמש|שישה|ששה|שש|שבעה?|שמונה|תשעה?))?|ה?מאה',
  },
  // Hebrew numerals of chapters alone: "ספר לה" is "tell her".
  { names: 'פרק', numbers: '[ל-צ][א-ט]?' },
  // Persian
  {
    names: 'فصل|بخش|کتاب|باب|جلد|پرده|نامه',
    numbers:
      'یک|دو|سه|چهار|پنج|شش|هفت|هشت|نه|ده|اول|یکم|نخست|دوم|سوم|چهارم|پنجم|ششم|هفتم|هشتم|نهم|دهم|\\p{L}+دهم|بیستم|آخر',
    behind:
      '(?:یاز|دواز|سیز|چهار|پانز|شانز|هف|هج|هیج|نوز)ده|سی[ \\u200c]?ام|(?:چهل|پنجاه|شصت|هفتاد|هشتاد|نود|صد)م|' +
      '(?:بیست|سی|چهل|پنجاه|شصت|هفتاد|هشتاد|نود|صد)(?:[ \\u200c]?و[ \\u200c]?(?:یکم?|دوم?|سوم|سه|چهارم?|پنجم?|ششم?|هفتم?|' +
      'هشتم?|نهم?))?|(?:شماره )?(?:\\p{Nd}{1,4}|\\(\\p{Nd}{1,4}\\))',
  },
  // Urdu
  {
    names: 'باب|فصل|حصہ|قسط|جلد',
    numbers:
      'پہل[اےی]|دوسر[اےی]|تیسر[اےی]|چوتھ[اےی]|چھٹ[اےی]|\\p{L}+(?:واں|ویں)|آخری|اول|دوم|سوم|چہارم|پنجم|ششم|ہفتم|ہشتم|نہم|دہم',
    behind:
      'ایک|دو|تین|چار|پانچ|چھ|سات|آٹھ|نو|دس|گیارہ|بارہ|تیرہ|چودہ|پندرہ|سولہ|سترہ|اٹھارہ|\\p{L}+یس|انچاس|پچاس|سو|' +
      '(?:نمبر )?(?:\\p{Nd}{1,4}|\\(\\p{Nd}{1,4}\\))',
  },
]

/** What is counted beside a text, in the languages in which a word processor writes it under a picture. */
const CAPTIONS = new Set(
  (
    'figure fig table example equation abbildung abb tabelle beispiel formel illustration exemple équation figura ' +
    'ilustración tabla ejemplo ecuación tabela exemplo equação tabella esempio equazione figuur tabel voorbeeld ' +
    'vergelijking figur tabell exempel ekvation eksempel ligning kuva taulukko esimerkki yhtälö rysunek przykład ' +
    'równanie obrázek obrázok tabulka tabuľka příklad príklad rovnice rovnica ábra táblázat példa egyenlet ' +
    'figură tabelul exemplul ecuație рисунок рис таблица таблиця пример приклад уравнение рівняння şekil örnek ' +
    'denklem gambar contoh persamaan hình bảng σχημα πινακας παραδειγμα εξισωση איור טבלה דוגמה משוואה ' +
    'شكل الشكل جدول الجدول شکل आकृति तालिका 図 表 图 圖 그림 표'
  ).split(' '),
)
const CAPTION = /^([\p{L}\p{M}]+)\.?\s*\p{Nd}/u

/** Whether a line stands under a picture or over a table: "Figure 4: The Ferry". "Bild 4" may be a scene. */
export const isCaption = (line: string) => CAPTIONS.has(smallOf(CAPTION.exec(line)?.[1] ?? ''))

/** Parts with a name of their own. */
const ALONE = new Set(
  (
    'prolog prologue prologo epilog epilogue epilogo épilogue prólogo epílogo proloog epiloog vorwort nachwort ' +
    'vorrede einleitung zwischenspiel préface avant-propos postface prefacio introducción prefácio introdução ' +
    'prefazione introduzione voorwoord nawoord inleiding förord efterord inledning przedmowa wstęp posłowie пролог ' +
    'эпилог епілог предисловие введение послесловие передмова вступ післямова önsöz sonsöz giriş prakata ' +
    'pendahuluan प्रस्तावना भूमिका उपसंहार مقدمة المقدمة تمهيد خاتمة الخاتمة مقدمه پیشگفتار forord efterord etterord ' +
    'indledning innledning prologi epilogi esipuhe johdanto předmluva predslov doslov úvod závěr prológus epilógus ' +
    'előszó utószó bevezetés prefață προλογος επιλογος εισαγωγη פרולוג אפילוג הקדמה מבוא ' +
    'intermezzo conclusion conclusione conclusión conclusão'
  ).split(' '),
)

const LANGUAGES_OF = new Map<string, Language[]>()
for (const language of LANGUAGES)
  for (const name of language.names.split('|')) LANGUAGES_OF.set(name, [...(LANGUAGES_OF.get(name) ?? []), language])

/** Chapitre Ier; פרק י״ב; Κεφάλαιο ΙΒ΄. */
const NUMERAL =
  /^(?:\p{Nd}{1,4}|[ivxlcdm]{1,8}|[1i](?:er|re|ère)|[א-ת]['׳’]|[א-ת]{1,2}["״”][א-ת]|[α-ω]{1,3}['’´΄\u02b9\u0374])$/u
const counts = new Map<string, RegExp>()
/** As good as \p{L} in words, and a pattern with it is made far sooner. */
const LETTER = '[^\\s!-@‘’“”„«»–—…]'

/** Whether some words are one of a language's numbers. Their pattern is made when a book first needs it: that takes long. */
function isCount(words: string, numbers = '') {
  if (!numbers) return false
  const pattern = counts.get(numbers) ?? new RegExp(`^(?:${numbers.replace(/\[\\p{L}\\p{M}\]|\\p{L}/g, LETTER)})$`, 'u')
  counts.set(numbers, pattern)
  return pattern.test(words)
}

const withoutMark = (word: string) => word.replace(/[.:：،,–—-]+$/, '')
/** More of a heading's name is set off by a mark. */
const isSetOff = (word: string, rest: string) => !rest || withoutMark(word) !== word || /^[.:：–—-]/.test(rest)
const MOST_NUMBER_WORDS = 3

const COUNT = '[\\d０-９〇零一二三四五六七八九十百千两兩]{1,7}'
/** Chinese, Japanese and Korean write the number inside the name. */
const COUNTED = new RegExp(
  `^(?:[第제]\\s*${COUNT}\\s*[章回話话節节部卷巻幕集篇編장화부권회편막]|\\d{1,4}\\s*[장화]|卷[之]?${COUNT})(?:[\\s　:：.．、·・—–~～「『【《(（-].{0,40}|[^\\s].{0,24})?$`,
)
const EAST =
  /^(?:(?:その|其[のノ之])[一二三四五六七八九十]{1,3}|序章|終章|终章|序幕|終幕|序|楔子|引子|尾[声聲]|番外.{0,20}|前言|後記|后记|序言|プロローグ|エピローグ|まえがき|あとがき|はじめに|おわりに|幕間.{0,20}|프롤로그|에필로그|서장|종장|서문|머리말)(?:[\s　:：].{0,40})?$/

const CONTENTS = new Set([
  'inhalt',
  'inhaltsverzeichnis',
  'table des matières',
  'sommaire',
  'índice',
  'indice',
  'sumário',
  'оглавление',
  'содержание',
  'зміст',
  'spis treści',
  'inhoud',
  'inhoudsopgave',
  'innehåll',
  'içindekiler',
  '目录',
  '目錄',
  '目次',
  '차례',
  '목차',
  'विषय सूची',
  'विषय-सूची',
  'विषयसूची',
  'अनुक्रमणिका',
  'المحتويات',
  'الفهرس',
  'فهرس',
  'daftar isi',
  'indhold',
  'indholdsfortegnelse',
  'innhold',
  'innholdsfortegnelse',
  'sisällys',
  'sisällysluettelo',
  'obsah',
  'tartalom',
  'tartalomjegyzék',
  'cuprins',
  'mục lục',
  'περιεχομενα',
  'πινακας περιεχομενων',
  'תוכן',
  'תוכן עניינים',
  'תוכן העניינים',
  'فهرست',
  'فهرست مطالب',
])

/** Whether a line stands over the list of a book's chapters, in another language than English. */
export const namesContents = (line: string) => CONTENTS.has(smallOf(line).replace(/[.:]$/, ''))

/**
 * In small letters. Capitals leave a dot in Turkish and no accent in Greek, and hardly anybody writes the signs for vowels
 * of Hebrew and Arabic.
 */
export function smallOf(line: string) {
  const small = line.toLowerCase()
  if (!/[^\0-\u00ff]/.test(small)) return small
  const plain = small.replace(/[\u0307\u0591-\u05bd\u05bf-\u05c7\u0640\u064b-\u0652]/g, '').replaceAll('ı', 'i')
  return /\p{Script=Greek}/u.test(plain) ? plain.normalize('NFD').replace(/[\u0300-\u0345]/g, '') : plain
}

/** More of a heading behind its number: a name, but no sentence and no further heading of a list. */
function isName(words: string) {
  if (!words) return true
  const isLarge = /\p{Ll}/u.test(words) ? beginsLarge(words) : !endsSentence(words)
  return (/^[.:：،,–—-]/.test(words) || isLarge) && !isNamedPart(words)
}

/** Whether words are a number or a place in a language in which parts are called so: "первая" for "глава". */
export const isNumberOf = (name: string, words: string) =>
  !!LANGUAGES_OF.get(name)?.some(({ numbers, behind }) => isCount(words, numbers) || isCount(words, behind))

/** Whether words are a number in any of these languages. */
export const isNumberWord = (words: string) =>
  LANGUAGES.some(({ numbers, behind }) => isCount(words, numbers) || isCount(words, behind))

/** "Kapitel 3", "Глава первая" and "Kapitel 3: Der Kai", but not "Kapitel 3 handelt von der See." */
function isNumberedName(line: string, words: readonly string[]) {
  const [name, number = ''] = words
  if (!LANGUAGES_OF.has(name) || !number) return false
  if (NUMERAL.test(withoutMark(number))) return isName(line.split(/\s+/).slice(2).join(' '))
  for (let count = 1; count <= MOST_NUMBER_WORDS && count < words.length; count++) {
    const said = withoutMark(words.slice(1, count + 1).join(' '))
    if (isNumberOf(name, said) && isSetOff(words[count], words[count + 1] ?? '')) return true
  }
  return false
}

/** "Un livre", "Bir kitap" and "Другая книга" are a book, and no first or second one. */
const NO_PLACES = new Set(
  (
    'un um een één ett uno один одна одно jeden bir iki üç dört beş alti yedi sekiz dokuz on satu dua tiga empat lima ' +
    'enam tujuh delapan sembilan sepuluh एक दो तीन चार पाँच पांच छह छः सात आठ नौ दस другой другая другое en et to tre ' +
    'fire fem yksi kaksi kolme dva dvě dve tři tri egy két három négy öt hat hét một hai ba bốn năm ' +
    'ενα δυο τρια یک دو سه چهار پنج'
  ).split(' '),
)

const ARTICLES = new Set('das der die le la el il lo o a os as de het den det το ο η'.split(' '))

/** "Erstes Kapitel", "2. Bölüm", "Das dritte Buch"; "Das letzte Kapitel." and "Das dritte Buch, …" are prose. */
function isNamedNumber(line: string, [first, ...rest]: readonly string[]) {
  const hasArticle = rest.length > 1 && ARTICLES.has(first) && !line.includes(',') && !endsSentence(line)
  return isPlaced(hasArticle ? rest : [first, ...rest])
}

function isPlaced(words: readonly string[]) {
  const at = words.slice(0, MOST_NUMBER_WORDS + 1).findIndex((word, n) => n > 0 && LANGUAGES_OF.has(withoutMark(word)))
  if (at < 1 || !isSetOff(words[at], words[at + 1] ?? '')) return false
  const number = words.slice(0, at).join(' ')
  if (NO_PLACES.has(number)) return false
  return (
    /^(?:\p{Nd}{1,4}|[ivxlcdm]{1,8})\.$/u.test(number) ||
    LANGUAGES_OF.get(withoutMark(words[at]))!.some(({ numbers }) => isCount(number, numbers))
  )
}

/** Each line is asked about by several passes over a book. */
const judged = new Map<string, boolean>()
const MOST_JUDGED = 20_000

/** Whether a line reads as the heading of a chapter in another language than English. */
export function isNamedPart(line: string): boolean {
  // Most short lines are talk, which a stop or a quotation mark ends.
  if (line.length > 90 || (line.length > 40 && '.!?…”"’»。'.includes(line.at(-1)!))) return false
  // Most are lines of one width, all different: to look for one takes longer than to judge it.
  if (line.length > 40) return readsAsNamed(line)
  let isNamed = judged.get(line)
  if (isNamed === undefined) {
    if (judged.size >= MOST_JUDGED) judged.clear()
    judged.set(line, (isNamed = readsAsNamed(line)))
  }
  return isNamed
}

function readsAsNamed(line: string) {
  if (COUNTED.test(line) || EAST.test(line)) return countWords(line) <= 4 || !endsSentence(line)
  const words = smallOf(line).split(/\s+/)
  if (ALONE.has(withoutMark(words[0]))) return words.length <= 14 && isSetOff(words[0], words[1] ?? '')
  return words.length <= 14 && (isNumberedName(line, words) || isNamedNumber(line, words))
}
