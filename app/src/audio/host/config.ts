import type { FileFilter } from '../../desktop/types.ts'

/** The studio site's audio endpoint; what is asked goes into its `action` value. */
export const API = '/api/desktop-audio.php'

/** Pages of the studio site that the audiobook page opens. */
export const PAGES: Readonly<Record<string, string>> = {
  account: '/dashboard/account.php',
  register: '/register',
  library: '/dashboard/media.php',
  terms: '/terms.php',
  privacy: '/privacy.php',
  support: '/support.php',
  textApp: '/download',
  listen: '/listen/',
}

/** The maker's older audio app, as its folders are named. */
export const OLD_APP = 'Xandrel Audio'

export const BOOK_FILES: FileFilter[] = [
  { name: 'Books', extensions: ['txt', 'md', 'markdown', 'docx', 'epub', 'pdf', 'html', 'htm', 'rtf', 'fb2'] },
]

/** The online services' names for their voices, in the data folder. */
export const VOICE_NAMES = 'voice-names.json'
