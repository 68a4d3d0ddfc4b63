// Where Local AI finds what is outside the suite. A copy run from source can be pointed elsewhere by its environment;
// a packaged one has dropped these variables before this file loads.

import settings from './settings.json'

const origin = (address: string) => address.replace(/\/+$/, '')

export const STUDIO_SITE = origin(process.env.QF_SITE || process.env.XT_DESKTOP_SITE || settings.studioSite)

/** The key under which the studio site's list of models is signed. */
export const LIST_KEY = process.env.QF_CATALOG_KEY || settings.catalogPublicKey

/** Where a file of the model hub is fetched from. A mirror changes nothing else: the checksum still decides. */
export function fromHub(url: string, mirror = process.env.QF_MODEL_HUB) {
  return mirror && url.startsWith(`${settings.modelHub}/`) ? origin(mirror) + url.slice(settings.modelHub.length) : url
}
