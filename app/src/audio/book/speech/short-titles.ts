/** Titles written short before a name, and how each is said. */
export const TITLE = new Map(
  Object.entries({
    Mr: 'Mister',
    Mrs: 'Missus',
    Ms: 'Miz',
    Dr: 'Doctor',
    Prof: 'Professor',
    Capt: 'Captain',
    Lt: 'Lieutenant',
    Sgt: 'Sergeant',
    Cmdr: 'Commander',
    Adm: 'Admiral',
    Rev: 'Reverend',
    Fr: 'Father',
    Gov: 'Governor',
    Sen: 'Senator',
    Supt: 'Superintendent',
    Insp: 'Inspector',
    Col: 'Colonel',
    Det: 'Detective',
    Cpl: 'Corporal',
    Pvt: 'Private',
    Maj: 'Major',
    Mt: 'Mount',
    Ft: 'Fort',
    St: 'Saint',
    Gen: 'General',
    Mlle: 'Mademoiselle',
    Mme: 'Madame',
  }),
)

/** Those, and the ones that are left to the voice: the full stop of none of them ends a sentence. */
export const SHORT_TITLES = [...TITLE.keys(), ...'Mx Hon Messrs Mmes Mlles Msgr Lieut Brig Cdr Pres'.split(' ')]

/** The small words that a surname may begin with: de Winter, van der Berg. */
export const SMALL_WORDS_OF_NAMES =
  'de|del|della|di|da|do|dos|das|du|des|van|von|vom|der|den|ter|ten|zu|zur|zum|af|av|la|le|el|al|bin|bint|ibn|ben'
