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
/** They hide a file, or lead out of its folder. */
const AT_START = /^[. ]+/

/** For a name that has something before it and an ending after it; '' when nothing is left. */
export function namePart(text: unknown, { sign = ' ', most = 80, bytes = 200 }: NameLimits = {}) {
  const plain = String(text ?? '')
    .replace(/\s+/g, ' ')
    .replace(UNFIT, sign)
    .replace(/ +/g, ' ')
    .replace(AT_START, '')
  return cutBytes(cutText(plain, most), bytes).trimEnd()
}

/** For a name that an ending follows: "And then..." keeps its dots. */
export function fileName(text: unknown, otherwise: string, limits?: NameLimits) {
  const name = namePart(text, limits) || otherwise
  return DEVICE.test(name) ? `_${name}` : name
}

/** For a name that nothing follows: Windows cuts dots off its end, and then finds no such file. */
export const wholeName = (text: unknown, otherwise: string, limits?: NameLimits) =>
  fileName(text, otherwise, limits).replace(/[. ]+$/, '')
