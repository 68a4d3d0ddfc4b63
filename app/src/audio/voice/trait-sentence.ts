// The voice designer's trait buttons as words. The page says it as the brief rules do.

export type Trait = 'pitch' | 'texture' | 'age' | 'accent' | 'pace' | 'manner'

/** By kind, each button as [label, phrase]. */
export type TraitButtons = Readonly<Partial<Record<Trait, readonly (readonly string[])[]>>>

/** By kind, the label of the button that is picked. */
export type PickedTraits = Partial<Record<Trait, string | null>>

/** '' when none is picked: the gender alone says nothing. */
export function traitSentence(buttons: TraitButtons, picked: Readonly<PickedTraits>, gender?: string | null) {
  const phrase = (kind: Trait) => buttons[kind]?.find(([label]) => label === picked[kind])?.[1] ?? ''
  const [who, their] =
    gender === 'male' ? ['A man', 'his'] : gender === 'female' ? ['A woman', 'her'] : ['Someone', 'their']
  const withA = (kind: Trait) => phrase(kind) && `with ${phrase(kind)}`
  const parts = [withA('pitch'), phrase('texture'), withA('accent'), phrase('pace'), phrase('manner')].filter(Boolean)
  const age = phrase('age').replace('their', their)
  return age || parts.length ? `${[age ? `${who} ${age}` : who, ...parts].join(', ')}.` : ''
}
