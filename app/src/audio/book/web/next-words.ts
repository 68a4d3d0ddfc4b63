// What story sites write on the link to the next chapter, in the languages that books are read in.

const CHAPTERS = 'kapitel|teil|seite|chapitre|épisode|partie|page|capítulo|página|parte|capitolo|pagina|parte'
const FORMS = [
  // English
  'next(?: (?:chapter|page|part|episode|post))?|continue reading|read next',
  // German, French, Spanish, Portuguese, Italian
  `weiter(?: zum nächsten kapitel)?|(?:zum )?(?:nächste[ns]?|folgende[ns]?) (?:${CHAPTERS})`,
  `suivante?|siguiente|seguinte|próxim[oa]|successiv[oa]|prossim[oa]|avanti`,
  `(?:${CHAPTERS}) (?:suivante?|siguiente|seguinte|successiv[oa])|(?:siguiente|próxim[oa]|prossim[oa]) (?:${CHAPTERS})`,
  // Dutch, Swedish, Danish, Norwegian
  'volgende?(?: (?:hoofdstuk|deel|pagina))?|näst[ae](?: (?:kapitel|del|sida))?|næste(?: (?:kapitel|del|side))?|neste(?: (?:kapittel|del|side))?',
  // Polish, Czech, Russian, Ukrainian
  'następn[yae](?: (?:rozdział|część|strona))?|dalej|(?:další|následující)(?: (?:kapitola|část|strana))?',
  'следующ(?:ая|ий)(?: (?:глава|часть|страница|раздел))?|след\\.? глава|далее|впер[её]д|наступн(?:ий|а)(?: (?:розділ|глава|частина))?|далі',
  // Turkish, Indonesian, Greek, Hindi, Arabic, Persian, Hebrew
  'sonraki(?: (?:bölüm|sayfa))?|ileri|(?:bab |halaman )?(?:selanjutnya|berikutnya)|επόμεν[οη](?: (?:κεφάλαιο|σελίδα))?',
  'अगला(?: (?:अध्याय|भाग))?|(?:(?:الفصل|الجزء) )?التالي|(?:فصل )?بعدی|(?:הפרק |פרק )?הבא',
  // Chinese, Japanese, Korean
  '下一?[章页頁回话話节節篇]|次(?:の(?:話|章|回|ページ|エピソード))?(?:へ)?(?:進む)?|다음(?: ?(?:화|장|편|회|글|페이지))?',
]
const ARROWS = '[\\s›»>→▶]*'
const NEXT = new RegExp(`^(?:${ARROWS}(?:${FORMS.join('|')})${ARROWS}|[›»→]+|>>)$`, 'iu')

/** Whether a link's words lead on to the next chapter. */
export const saysNext = (text: string) => NEXT.test(text)
