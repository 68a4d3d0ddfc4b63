// Takes out of a picture idea what would make a picture model paint lettering.

const LETTERING =
  /\b(?:title|subtitle|author name|author['’]s name|lettering|typography|fonts?|caption|logo|watermark)\b/i

/** The cover, with the words that belong to it. */
const COVER = new RegExp(
  [
    /\b(?:(?:the|an?) )?(?:(?:book|novel|e-book|ebook|audiobook) )?cover\b/,
    /(?: (?:art|artwork|illustration|image|design)\b)?/,
    /(?: (?:of|for) (?:(?:the|a) )?(?:book|novel|story)\b)?/,
  ]
    .map(part => part.source)
    .join(''),
  'gi',
)

/** "Clouds cover the hills", "under cover of night". */
function isOtherCover(name: string, before: string, after: string) {
  if (name.toLowerCase() !== 'cover') return false
  return (
    /\b(?:under|takes?|took|taking) $/i.test(before) ||
    /^ (?:the|an?|his|her|its|their|every|everything|all|most|half|him|them|it)\b/i.test(after)
  )
}

const QUOTED = '["“”][^"“”]{1,140}["“”]'

/** Words that something in the picture is said to show, up to the end of a word. */
const SHOWN = new RegExp(
  `\\s+(?:(?:that|which)\\s+)?\\b(?:display(?:s|ing)?|read(?:s|ing)?|say(?:s|ing)?|show(?:s|ing)?|label(?:ed|led)|marked|inscribed|engraved|written|spelling)\\b[^.,;!?]{0,60}?${QUOTED}(?:[^.,;!?]{0,40}(?![\\p{L}\\p{N}]))?`,
  'giu',
)

/** `imagined`: the idea is the writer's. Words on a sign stay in the author's own note: that is their call. */
export function unlettered(text: unknown, imagined = false) {
  const whole = String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  const sentences = whole.split(/(?<=[.!?])\s/)
  const pictured = sentences.filter(sentence => !LETTERING.test(sentence))
  const picture = (pictured.length ? pictured : sentences)
    .join(' ')
    .replace(COVER, (name, at: number, all: string) =>
      isOtherCover(name, all.slice(0, at), all.slice(at + name.length)) ? name : 'the picture',
    )
  return (imagined ? picture.replace(SHOWN, '') : picture)
    .replace(new RegExp(`\\b(?:titled|called|named|entitled)\\s+${QUOTED}`, 'gi'), '')
    .replace(new RegExp(QUOTED, 'g'), quotation => quotation.slice(1, -1))
    .replace(/\s+(?=[.,;:])/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^./u, first => first.toUpperCase())
}
