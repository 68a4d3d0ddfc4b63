// The audiobook page knows a site's refusal by these words, and offers the reading window in place of the advice.

export const NO_APPS = 'doesn’t let apps read it'
export const TURNS_AWAY = 'turning away apps'
export const NOT_ANSWERING = 'isn’t answering the app'

export const PASTE_IT = 'Open the chapter in your browser, copy the story, and use Paste text.'
export const LATER_OR_PASTE_IT =
  'Try again later, or open the chapter in your browser, copy the story, and use Paste text.'
