// The maker's own addresses. They are settings: a release has its real ones here.

/** The studio site, whichever one this copy was told to use. */
export const LIVE_SITE = 'https://studio.quillane.example'
/** Former origins of the writing and the manga site: still found in saved data and older pages, never opened. */
export const OLD_SITE = 'https://www.xandreltext.example'
export const MANGA_SITE = 'https://www.xandrelmanga.example'
export const COMPANY_SITE = 'https://quillane.example'
