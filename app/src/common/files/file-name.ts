// Titles and other people's words as names of files, on every system.

import { cutBytes, cutText } from '../given.ts'

export interface NameLimits {
  /** What stands for each sign that no name may hold. */
  sign?: string
  /** Most characters. */
  most?: number
  /** Most bytes: file systems take 255, with the ending and whatever else is added. */
  bytes?: number
}

/** Windows keeps these names for devices, whatever ending follows. */
const DEVICE = /^(?:con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³]|conin\$|conout\$)(?= *(?:\.|$))/i
const UNFIT = /[\\/:*?"<>|\p{Cc}]/gu
/** Windows cuts them off at the end, and then finds no such file; at the start they hide it, or lead out of its folder. */
const AT_ENDS = /^[. ]+|[. ]+$/g

/** For a name that has something before it; '' when nothing is left. */
export function namePart(text: unknown, { sign = ' ', most = 80, bytes = 200 }: NameLimits = {}) {
  const plain = String(text ?? '')
    .replace(/\s+/g, ' ')
    .replace(UNFIT, sign)
    .replace(/ +/g, ' ')
    .replace(AT_ENDS, '')
  return cutBytes(cutText(plain, most), bytes).replace(AT_ENDS, '')
}

export function fileName(text: unknown, otherwise: string, limits?: NameLimits) {
  const name = namePart(text, limits) || otherwise
  return DEVICE.test(name) ? `_${name}` : name
}
