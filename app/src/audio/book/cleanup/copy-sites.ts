/** Sites that host or copy web novels, in lower-case letters only. */
export const SITES = (
  'novelfull novelbin freewebnovel lightnovelworld lightnovelpub lightnovelcave lightnovelspot webnovelpub ' +
  'webnovel wuxiaworld royalroad scribblehub novelupdates readlightnovel boxnovel mtlnovel novelhall ' +
  'pandanovel novelfire readnovelfull allnovel novelcool fanmtl bednovel wtrlab mvlempyr ranobes ' +
  'novelsonline noveltop novelbuddy novelpub lnreader readwn wuxiabox wuxiaspot novelmt novelnext novellive ' +
  'empirenovel novelight foxaholic chrysanthemumgarden novelsknight kolnovel webfic goodnovel tapread ' +
  'novelplanet volarenovels gravitytales novelsemperor readfromnet hostednovel inkitt novelphoenix ' +
  'readernovel libread novgo allnovelfull lightnovelplus novelusb wuxiav readnovelmtl novelsite freewn ' +
  'novelbjn'
).split(' ')

/** The characters that such sites write in place of a plain letter. */
export const LOOK_ALIKES: Record<string, string> = {
  a: 'ᴀɑаâàáä4@',
  b: 'ʙ',
  c: 'ᴄс',
  d: 'ᴅ',
  e: 'ᴇеёêëèé3',
  f: 'ғ',
  g: 'ɢ',
  h: 'ʜ',
  i: 'ɪіîïìí',
  j: 'ᴊ',
  k: 'ᴋ',
  l: 'ʟӏ1',
  m: 'ᴍ',
  n: 'ɴ',
  o: 'ᴏоôöòó0',
  p: 'ᴘр',
  q: 'ǫ',
  r: 'ʀ',
  s: 'ꜱ5$',
  t: 'ᴛ7',
  u: 'ᴜûùúü',
  v: 'ᴠ',
  w: 'ᴡ',
  x: 'х',
  y: 'ʏ',
  z: 'ᴢ',
}
