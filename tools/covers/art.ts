// Sample artworks for the contact sheet: calm and busy, dark and bright, with the subject in different places.

import { blur, dice, down, fillAll, H, light, painterly, picture, ridge, round, smoke, times, W } from './brush.ts'

function mountains() {
  const roll = dice(7)
  const layers = ['#7d6a8e', '#5b4f78', '#403a60', '#2a2746', '#161629']
  const defs = [
    down('sky', [0, '#141a3a'], [0.35, '#4a3f74'], [0.55, '#c77a6b'], [0.68, '#f6c88a'], [1, '#f6c88a']),
    round('sun', [0, '#fff3d0'], [0.12, '#ffe2a0'], [0.3, '#ffbf72', 0.5], [1, '#ff9a5a', 0]),
    round('mist', [0, '#ffd9a8', 0.5], [1, '#ffd9a8', 0]),
    smoke('cloud', '#ffd2a6', 3, 0.0012, 0.006, 0.5, 3),
    blur('soft', 30),
  ].join('')
  const castle =
    'M1010 1560V1400h18v-60h-10v-30h12v14h10v-14h12v14h10v-14h12v30h-10v90h30v-190h-12v-34h12l28-90 28 90h12v34h-12v110h46v-250h-14v-36h14l34-120 34 120h14v36h-14v290h34v-120h-10v-30h12l24-80 24 80h12v30h-10v260z'
  return picture(
    defs,
    fillAll('url(#sky)') +
      `<rect width="${W}" height="1500" filter="url(#cloud)" opacity="0.55"/>` +
      light('sun', 620, 1480, 900) +
      layers
        .map((colour, i) => {
          const y = 1500 + i * 190
          const fog = light('mist', 300 + i * 280, y + 160, 900, 130, 'filter="url(#soft)" opacity="0.5"')
          return `${i === 3 ? `<path d="${castle}" fill="#2a2746" transform="translate(0 500)"/>` : ''}<path d="${ridge(roll, y, 190 - i * 15)}" fill="${colour}"/>${i < 4 ? fog : ''}`
        })
        .join(''),
  )
}

const PROFILE =
  'M560 2560C560 2300 500 2180 640 2080C700 2040 720 1960 700 1880C560 1840 440 1690 440 1480C440 1220 640 1040 880 1040C1070 1040 1190 1150 1200 1310C1204 1370 1190 1410 1196 1450C1206 1510 1262 1580 1264 1616C1265 1640 1222 1644 1214 1660C1208 1676 1228 1700 1222 1716C1218 1728 1204 1734 1206 1746C1210 1766 1226 1774 1216 1796C1206 1814 1196 1822 1200 1850C1206 1894 1180 1922 1130 1920C1080 1918 1030 1912 1004 1950C984 1984 990 2060 1060 2110C1160 2170 1330 2200 1400 2330C1440 2410 1450 2490 1450 2560Z'

function portrait() {
  const roll = dice(21)
  const trees = times(46, i => {
    const x = 420 + i * 22 + roll(-14, 14)
    const top = 1900 + roll(-260, 120)
    const w = roll(24, 46)
    return `<path d="M${x} ${top}l${w} ${roll(240, 330)}h${-w * 0.5}l${w} 300h${-3 * w}l${w} -300h${-w * 0.5}z" fill="#0d2426" opacity="${roll(0.6, 1)}"/>`
  })
  const birds = times(9, () => {
    const [x, y, s] = [roll(900, 1450), roll(760, 1060), roll(12, 26)]
    return `<path d="M${x} ${y}q${s} ${-s} ${s * 1.4} 0q${s * 0.5} ${-s} ${s * 1.5} ${-s * 0.2}" fill="none" stroke="#2b3b40" stroke-width="5"/>`
  })
  return picture(
    down('paper', [0, '#e9e2d3'], [1, '#c9c3b4']) +
      down('inside', [0, '#24444c'], [0.45, '#5d8b8a'], [0.7, '#e0b78a'], [1, '#1c3436']) +
      `<clipPath id="head"><path d="${PROFILE}"/></clipPath>` +
      smoke('wash', '#9aa59c', 6, 0.002, 0.002, 0.5, 2) +
      smoke('fog', '#f2dcc0', 9, 0.002, 0.008, 0.45, 3) +
      painterly('hand', 18),
    fillAll('url(#paper)') +
      fillAll('none', 'filter="url(#wash)" opacity="0.5"') +
      `<g filter="url(#hand)"><g clip-path="url(#head)">${fillAll('url(#inside)')}<circle cx="900" cy="1560" r="120" fill="#fbe6bf" opacity="0.85"/><path d="${ridge(roll, 1840, 90)}" fill="#3a6466"/>${fillAll('none', 'filter="url(#fog)" opacity="0.6"')}${trees}</g>${birds}</g>`,
  )
}

function city() {
  const roll = dice(33)
  const neon = ['#ff3fb4', '#39e6ff', '#8f5bff', '#ffb84a']
  const block = (x: number, top: number, w: number, colour: string, lit: number) => {
    const windows = times(Math.floor((1900 - top) / 34) * Math.floor(w / 26), i => {
      const columns = Math.floor(w / 26)
      if (roll() > lit) return ''
      return `<rect x="${x + 8 + (i % columns) * 26}" y="${top + 20 + Math.floor(i / columns) * 34}" width="12" height="18" fill="${roll() < 0.8 ? '#ffcf8a' : neon[Math.floor(roll(0, 4))]}" opacity="${roll(0.35, 1).toFixed(2)}"/>`
    })
    return `<rect x="${x}" y="${top}" width="${w}" height="${1960 - top}" fill="${colour}"/>${windows}`
  }
  const sign = () => {
    const [x, y, h] = [roll(60, 1500), roll(1250, 1650), roll(90, 260)]
    const colour = neon[Math.floor(roll(0, 3))]!
    return `<g stroke="${colour}" fill="none" stroke-width="8"><rect x="${x}" y="${y}" width="54" height="${h}" rx="8" filter="url(#near)" stroke-width="20"/><rect x="${x}" y="${y}" width="54" height="${h}" rx="8" stroke="#fff"/><path d="M${x + 14} ${y + 26}h26M${x + 14} ${y + 50}h26M${x + 27} ${y + 20}v60"/></g>`
  }
  const far = times(16, i => block(i * 104 - 20, roll(900, 1400), 100, '#1a1540', 0.12))
  const near = times(9, i => block(i * 190 - 60, roll(1180, 1600), 170, '#0c0a22', 0.28))
  const signs = times(9, sign)
  const rain = times(260, () => {
    const [x, y] = [roll(0, W), roll(0, H)]
    return `<path d="M${x} ${y}l-8 ${roll(40, 110)}" stroke="#bcd8ff" stroke-width="2" opacity="${roll(0.05, 0.3)}"/>`
  })
  return picture(
    down('night', [0, '#070617'], [0.4, '#25124d'], [0.66, '#a02c86'], [0.78, '#ff6ea2']) +
      round('glow', [0, '#ff58b5', 0.8], [1, '#ff58b5', 0]) +
      blur('near', 26) +
      blur('wet', 9) +
      smoke('haze', '#ff6fc0', 5, 0.001, 0.004, 0.45, 2),
    fillAll('url(#night)') +
      fillAll('none', 'filter="url(#haze)" opacity="0.35"') +
      light('glow', 800, 1500, 1100, 700) +
      far +
      light('glow', 700, 1800, 1200, 320) +
      near +
      signs +
      `<g transform="matrix(1 0 0 -0.9 0 3720)" filter="url(#wet)" opacity="0.55">${near}${signs}</g><rect y="1960" width="${W}" height="620" fill="#080616" opacity="0.45"/>` +
      `<path d="M760 2330c0-120 10-190 24-230c-20-12-24-60 16-66c42 2 40 54 18 66c20 30 36 130 40 230l-20 170h-24l-8-150l-18 150h-22z" fill="#04030c"/>` +
      rain,
  )
}

function stillLife() {
  const pear = (x: number, y: number, s: number, turn: number) =>
    `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${s})"><path d="M0-210C56-210 66-130 76-80C92-10 150 30 140 120C130 200 60 224 0 222C-60 224-130 200-140 120C-150 30-92-10-76-80C-66-130-56-210 0-210Z" fill="url(#pear)"/><path d="M0-205c0-40 14-66 34-84" stroke="#4a3018" stroke-width="12" fill="none"/><path d="M-70 40C-70-20-40-60-30-110" stroke="#fff3c4" stroke-width="20" opacity="0.35" fill="none" filter="url(#soft)"/></g>`
  return picture(
    down('wall', [0, '#3a3a35'], [0.6, '#6b6352'], [1, '#40382c']) +
      `<radialGradient id="pear" cx="0.35" cy="0.4" r="0.75"><stop offset="0" stop-color="#f0cf6a"/><stop offset="0.5" stop-color="#c2922f"/><stop offset="1" stop-color="#4d3211"/></radialGradient>` +
      `<linearGradient id="glass" x1="0" x2="1"><stop offset="0" stop-color="#16261e"/><stop offset="0.3" stop-color="#4d7a5c"/><stop offset="0.45" stop-color="#25402f"/><stop offset="1" stop-color="#0b1410"/></linearGradient>` +
      round('lamp', [0, '#f2d7a0', 0.55], [1, '#f2d7a0', 0]) +
      blur('soft', 14) +
      blur('wide', 36) +
      smoke('plaster', '#201d18', 8, 0.003, 0.003, 0.48, 3) +
      painterly('oil', 26, 0.02),
    fillAll('url(#wall)') +
      light('lamp', 420, 1150, 1100, 1000) +
      fillAll('none', 'filter="url(#plaster)" opacity="0.55"') +
      `<g filter="url(#oil)"><rect y="2080" width="${W}" height="480" fill="#5a3c22"/><rect y="2080" width="${W}" height="26" fill="#a97a47"/><path d="M0 2150C300 2100 500 2180 820 2130C1100 2090 1200 2300 1240 2560H0Z" fill="#d8cdb6"/><path d="M100 2560C300 2300 420 2250 620 2240M420 2560C540 2380 700 2300 860 2250M760 2560C840 2420 950 2340 1040 2300" stroke="#a3967c" stroke-width="24" fill="none" filter="url(#soft)"/>` +
      `<ellipse cx="900" cy="2200" rx="560" ry="60" fill="#1c120a" opacity="0.6" filter="url(#wide)"/><path d="M1010 1260h90v180c0 90 100 130 100 260v440c0 50-290 50-290 0v-440c0-130 100-170 100-260z" fill="url(#glass)"/><rect x="1000" y="1230" width="110" height="60" rx="10" fill="#8a5a34"/><path d="M940 1720v360" stroke="#dff0df" stroke-width="16" opacity="0.4" filter="url(#soft)"/>` +
      `${pear(620, 1990, 0.95, -8)}${pear(850, 2060, 0.8, 14)}${pear(380, 2110, 0.7, -70)}</g>`,
  )
}

function colourFields() {
  const roll = dice(52)
  const colours = ['#e2674a', '#f0b64e', '#2f6f73', '#16324a', '#e9a79a', '#8fb7a6']
  const shapes = times(11, i => {
    const [x, y, r] = [roll(100, 1500), roll(1150, 2350), roll(160, 430)]
    return i % 3
      ? `<circle cx="${x}" cy="${y}" r="${r}" fill="${colours[i % 6]}" opacity="0.82"/>`
      : `<path d="M${x - r} ${y}a${r} ${r} 0 0 1 ${2 * r} 0z" fill="${colours[i % 6]}" opacity="0.9"/>`
  })
  return picture(
    down('paper', [0, '#f7f1e4'], [1, '#efe4cf']) +
      painterly('cutout', 12) +
      smoke('fibre', '#b7a88a', 12, 0.01, 0.01, 0.55, 2),
    `${fillAll('url(#paper)')}<g filter="url(#cutout)" style="mix-blend-mode:multiply">${shapes}</g>${fillAll('none', 'filter="url(#fibre)" opacity="0.4"')}`,
  )
}

function forest() {
  const roll = dice(64)
  const trunk = (colour: string, w: number) => {
    const x = roll(-40, W)
    const lean = roll(-40, 40)
    const branches = times(5, () => {
      const y = roll(100, 1500)
      const side = roll() < 0.5 ? -1 : 1
      return `<path d="M${x + lean * 0.5} ${y}q${side * 80} -30 ${side * roll(120, 260)} ${roll(-170, -60)}" stroke="${colour}" stroke-width="${w * 0.14}" fill="none"/>`
    })
    return `<path d="M${x} 2300L${x + lean} -20h${w * 0.6}L${x + w} 2300z" fill="${colour}"/>${branches}`
  }
  return picture(
    down('air', [0, '#0c1418'], [0.4, '#3d5358'], [0.65, '#b9c4b6'], [1, '#1b2526']) +
      round('beam', [0, '#eef3dc', 0.95], [0.4, '#cfdac5', 0.5], [1, '#cfdac5', 0]) +
      smoke('fog', '#d5ddd0', 14, 0.0012, 0.006, 0.42, 3) +
      down('soil', [0, '#7f8f8b'], [0.3, '#3a4848'], [1, '#0b1112']) +
      painterly('bark', 16, 0.03),
    fillAll('url(#air)') +
      light('beam', 800, 1620, 760, 1000) +
      `<g filter="url(#bark)" opacity="0.5">${times(16, () => trunk('#5e7172', 34))}</g>` +
      fillAll('none', 'filter="url(#fog)" opacity="0.75"') +
      `<g filter="url(#bark)">${times(9, () => trunk('#243235', 70))}</g>` +
      light('beam', 800, 1760, 420, 620, 'opacity="0.8"') +
      `<path d="M0 2560V2200C300 2150 600 2210 800 2190C1050 2170 1300 2220 1600 2170V2560Z" fill="url(#soil)"/><path d="M620 2560L770 2200h60l210 360z" fill="#59696a" opacity="0.6"/><path d="M772 2240c-14-110-10-190 4-250c-16-16-16-66 26-68c42 2 42 52 26 68c18 60 22 150 8 250l-16 12l-14-60l-14 60z" fill="#070b0c"/>` +
      `<g filter="url(#bark)">${times(3, i => `<path d="M${i * 740 - 90} 2560L${i * 740 - 20} -20h${120 - i * 20}L${i * 740 + 130} 2560z" fill="#05090a"/>`)}</g>`,
  )
}

function ship() {
  const roll = dice(71)
  const waves = ['#5f8288', '#446a73', '#2c505b', '#1b3a46', '#0f2833']
  const sail = 'M0 0C60-90 70-230 10-330C90-300 170-180 150-20Z'
  return picture(
    down('storm', [0, '#2b3238'], [0.3, '#66706c'], [0.52, '#d8b684'], [0.62, '#f1d9a6']) +
      round('sun', [0, '#fff2cc'], [0.2, '#fbd996', 0.8], [1, '#f0bd72', 0]) +
      smoke('cloud', '#2b3136', 17, 0.0014, 0.004, 0.43, 4) +
      painterly('oil', 34, 0.014),
    fillAll('url(#storm)') +
      light('sun', 1050, 1480, 820, 620) +
      `<rect width="${W}" height="1400" filter="url(#cloud)" opacity="0.8"/>` +
      `<g filter="url(#oil)"><path d="${ridge(roll, 1640, 20)}" fill="${waves[0]}"/><g transform="translate(640 1690) rotate(-4)" fill="#1d1a17"><path d="M-260-10C-120 30 200 30 330-50L270 110H-190Z"/><path d="M-130 0V-520M60 0V-620M210-20V-460M-300-10L-430-90" stroke="#1d1a17" stroke-width="11"/><g fill="#e8d8b6"><path d="${sail}" transform="translate(-130 -60)"/><path d="${sail}" transform="translate(-130 -340) scale(0.65)"/><path d="${sail}" transform="translate(60 -70) scale(1.15)"/><path d="${sail}" transform="translate(60 -420) scale(0.75)"/><path d="${sail}" transform="translate(210 -80) scale(0.8)"/></g></g>${waves
        .slice(1)
        .map((colour, i) => `<path d="${ridge(roll, 1770 + i * 170, 60 + i * 12, 0.5)}" fill="${colour}"/>`)
        .join('')}</g>`,
  )
}

function desert() {
  const roll = dice(83)
  const mesa = (x: number, y: number, w: number, h: number, colour: string) =>
    `<path d="M${x - w * 0.35} ${y + h}L${x} ${y + h * 0.45}L${x + w * 0.03} ${y}H${x + w * 0.72}L${x + w * 0.78} ${y + h * 0.4}L${x + w * 1.2} ${y + h}Z" fill="${colour}"/>`
  return picture(
    down('sky', [0, '#4a6f86'], [0.3, '#c89a72'], [0.55, '#f4b25a'], [0.7, '#ffe0a0']) +
      round('sun', [0, '#fffbe0'], [0.16, '#ffeaa8'], [0.4, '#ffc768', 0.5], [1, '#ffb04a', 0]) +
      smoke('cloud', '#ffe1b0', 23, 0.0008, 0.006, 0.52, 4) +
      painterly('oil', 30, 0.016),
    fillAll('url(#sky)') +
      `<rect width="${W}" height="1300" filter="url(#cloud)" opacity="0.6"/>` +
      light('sun', 1150, 1560, 700) +
      `<g filter="url(#oil)">${mesa(120, 1380, 420, 420, '#c07043')}${mesa(980, 1450, 300, 350, '#b3613a')}<path d="${ridge(roll, 1790, 40)}" fill="#a4542f"/>${mesa(-160, 1500, 420, 460, '#7d3a20')}<path d="${ridge(roll, 1980, 50)}" fill="#74351d"/><path d="${ridge(roll, 2230, 40)}" fill="#3f1b10"/></g>` +
      `<g fill="#1c0b07" transform="translate(800 2090) scale(1.35)"><path d="M-96 20C-80-22 50-26 84-10L120-66L146-60L152-36L126-24L104 24L96 130H82L78 50L-50 46L-66 130H-80L-84 60L-104 96C-110 60-108 40-96 20Z"/><path d="M-18-20L-26-96C-24-124 24-126 28-96L34-20Z"/><circle cx="3" cy="-132" r="18"/><path d="M-40-140C-10-134 16-134 46-140L22-148L18-168H-12L-16-148Z"/></g>`,
  )
}

function roses() {
  const roll = dice(91)
  const rose = (x: number, y: number, r: number, tone: number) => {
    const petals = times(26, i => {
      const ring = 1 - i / 26
      const angle = i * 137.5
      const shade = ['#5c0f2c', '#8c1c40', '#b83257', '#d95a74', '#f09aa2'][Math.min(4, Math.floor(i / 5.4))]!
      const out = r * ring * 0.62
      const size = r * (0.2 + ring * 0.48)
      return `<ellipse cx="${out}" cy="0" rx="${size * 0.72}" ry="${size}" fill="${shade}" stroke="#3a0a1c" stroke-opacity="0.3" stroke-width="3" transform="translate(${x} ${y}) rotate(${angle + tone})"/>`
    })
    return `<g>${petals}</g>`
  }
  const leaf = () => {
    const [x, y, s, turn] = [roll() < 0.5 ? roll(-60, 330) : roll(1270, 1660), roll(0, H), roll(90, 190), roll(0, 360)]
    return `<g transform="translate(${x} ${y}) rotate(${turn})"><path d="M0 0C${s * 0.5} ${-s * 0.6} ${s * 1.4} ${-s * 0.5} ${s * 2} 0C${s * 1.4} ${s * 0.5} ${s * 0.5} ${s * 0.6} 0 0Z" fill="${roll() < 0.5 ? '#1e4a41' : '#2f6657'}"/><path d="M0 0H${s * 1.9}" stroke="#7aa58d" stroke-width="4"/></g>`
  }
  const places: [number, number, number][] = [
    [90, 2300, 300],
    [430, 2480, 250],
    [1480, 2260, 320],
    [1130, 2500, 260],
    [60, 1760, 190],
    [1560, 1700, 180],
    [1500, 160, 260],
    [60, 150, 220],
    [780, 2600, 230],
  ]
  const sparks = times(
    90,
    () =>
      `<circle cx="${roll(0, W)}" cy="${roll(0, H)}" r="${roll(2, 7)}" fill="#ffd98a" opacity="${roll(0.2, 0.9)}"/>`,
  )
  return picture(
    down('velvet', [0, '#1a1030'], [0.5, '#3d1a4c'], [1, '#160b22']) +
      round('glow', [0, '#e07aa0', 0.6], [1, '#e07aa0', 0]) +
      smoke('silk', '#8a4aa0', 27, 0.0015, 0.004, 0.45, 2.4) +
      painterly('oil', 16, 0.02),
    `${fillAll('url(#velvet)')}${fillAll('none', 'filter="url(#silk)" opacity="0.5"')}${light('glow', 800, 1350, 800, 1000)}<g filter="url(#oil)">${times(50, leaf)}${places.map(([x, y, r], i) => rose(x, y, r, i * 40)).join('')}</g>${sparks}`,
  )
}

function storyHills() {
  const roll = dice(97)
  const tree = (x: number, y: number, s: number, colour: string) =>
    `<rect x="${x - 9 * s}" y="${y}" width="${18 * s}" height="${90 * s}" fill="#8a5a3c"/><circle cx="${x}" cy="${y - 30 * s}" r="${74 * s}" fill="${colour}"/><circle cx="${x - 22 * s}" cy="${y - 52 * s}" r="${28 * s}" fill="#fff" opacity="0.22"/>`
  const house = (x: number, y: number, wall: string, roof: string) =>
    `<g transform="translate(${x} ${y})"><rect x="-90" y="-130" width="180" height="170" fill="${wall}"/><path d="M-120-130L0-250L120-130Z" fill="${roof}"/><rect x="50" y="-250" width="30" height="70" fill="${roof}"/><rect x="-22" y="-50" width="48" height="90" rx="24" fill="#6b3f2a"/><rect x="-72" y="-90" width="36" height="40" rx="6" fill="#fff3b8"/><rect x="42" y="-90" width="36" height="40" rx="6" fill="#fff3b8"/></g>`
  const cloud = (x: number, y: number, s: number) =>
    `<g fill="#fff" opacity="0.92" transform="translate(${x} ${y}) scale(${s})"><circle r="70"/><circle cx="80" cy="-26" r="92"/><circle cx="176" cy="4" r="66"/><rect x="-60" y="10" width="290" height="62" rx="31"/></g>`
  const flowers = times(
    70,
    () =>
      `<circle cx="${roll(0, W)}" cy="${roll(2300, 2540)}" r="${roll(7, 15)}" fill="${['#ff7a8a', '#fff', '#ffd23f', '#b98cff'][Math.floor(roll(0, 4))]}"/>`,
  )
  return picture(
    down('sky', [0, '#58bdf0'], [0.7, '#cdeefc']),
    `${fillAll('url(#sky)')}<circle cx="1290" cy="330" r="170" fill="#ffe06a"/><circle cx="1290" cy="330" r="230" fill="#ffe06a" opacity="0.25"/>${cloud(170, 420, 1.1)}${cloud(900, 780, 0.9)}${cloud(300, 1100, 0.7)}` +
      `<path d="M0 1700C300 1480 600 1500 900 1660C1200 1800 1400 1560 1600 1580V2560H0Z" fill="#9bd88a"/>${tree(240, 1590, 1, '#5fb56b')}${tree(1430, 1560, 1.2, '#6cc07a')}${house(760, 1720, '#fff0d6', '#ef6a5a')}${house(1060, 1790, '#ffd9e2', '#5a86d6')}` +
      `<path d="M0 1960C360 1760 760 1880 1100 1960C1300 2000 1460 1920 1600 1880V2560H0Z" fill="#6fc36e"/>${house(330, 1990, '#e5f3ff', '#f2a33a')}${tree(560, 1900, 1.1, '#3f9c5c')}${tree(1310, 1960, 1.5, '#48a865')}<path d="M700 2560C760 2300 1000 2200 860 2040C820 1990 780 1960 790 1900" stroke="#f5e0b0" stroke-width="70" fill="none"/>` +
      `<path d="M0 2280C400 2160 900 2330 1600 2210V2560H0Z" fill="#4aa85c"/>${flowers}<g transform="translate(1130 2240)"><ellipse cx="0" cy="60" rx="80" ry="90" fill="#f08a3c"/><circle cy="-60" r="66" fill="#f08a3c"/><path d="M-56-98l6-50l40 28zM56-98l-6-50l-40 28z" fill="#f08a3c"/><circle cx="-22" cy="-66" r="9"/><circle cx="22" cy="-66" r="9"/><path d="M-10-40q10 12 20 0" stroke="#000" stroke-width="5" fill="none"/><path d="M70 110c90 10 110-60 80-110" stroke="#f08a3c" stroke-width="28" fill="none" stroke-linecap="round"/></g>`,
    0.12,
  )
}

function planet() {
  const roll = dice(103)
  const stars = times(
    420,
    () =>
      `<circle cx="${roll(0, W)}" cy="${roll(0, H)}" r="${roll(0.8, 3.6)}" fill="#e8f3ff" opacity="${roll(0.2, 1)}"/>`,
  )
  return picture(
    down('space', [0, '#02040f'], [0.6, '#0a1838'], [1, '#02040c']) +
      `<radialGradient id="world" cx="0.3" cy="0.25" r="0.85"><stop offset="0" stop-color="#bfeaff"/><stop offset="0.25" stop-color="#3f94c9"/><stop offset="0.6" stop-color="#103a66"/><stop offset="1" stop-color="#020713"/></radialGradient>` +
      round('air', [0.84, '#5fd0ff', 0.7], [1, '#5fd0ff', 0]) +
      round('engine', [0, '#fff'], [0.2, '#8ff0ff', 0.9], [1, '#3fb8ff', 0]) +
      smoke('nebula', '#6a5cff', 31, 0.0012, 0.0016, 0.48, 3) +
      smoke('dust', '#2fc3d8', 37, 0.0016, 0.0012, 0.52, 3) +
      smoke('bands', '#dff6ff', 41, 0.0008, 0.011, 0.48, 3) +
      `<clipPath id="globe"><circle cx="900" cy="1780" r="720"/></clipPath>` +
      blur('soft', 5),
    `${fillAll('url(#space)')}${fillAll('none', 'filter="url(#nebula)" opacity="0.55"')}${fillAll('none', 'filter="url(#dust)" opacity="0.4"')}${stars}` +
      light('air', 900, 1780, 850) +
      `<circle cx="900" cy="1780" r="720" fill="url(#world)"/><g clip-path="url(#globe)" opacity="0.4">${fillAll('none', 'filter="url(#bands)" transform="rotate(-14 800 1780)"')}</g><circle cx="900" cy="1780" r="722" fill="url(#world)" opacity="0.35"/>` +
      `<ellipse cx="900" cy="1780" rx="1160" ry="190" fill="none" stroke="#bfe6ff" stroke-width="34" opacity="0.35" transform="rotate(-18 900 1780)" stroke-dasharray="2600 1500" stroke-dashoffset="-190"/>` +
      light('engine', 470, 1330, 120, 46) +
      `<path d="M470 1330l190-60l150-10l40 14l-30 26l-160 40l-60 44l-20-34z" fill="#c4d6e6"/><path d="M470 1330l350-40l-170 60z" fill="#4c647c"/>`,
  )
}

function summoner() {
  const roll = dice(113)
  const ring = (r: number, w: number, dash = '') =>
    `<circle cx="800" cy="1380" r="${r}" fill="none" stroke="#a8ecff" stroke-width="${w}" ${dash && `stroke-dasharray="${dash}"`}/>`
  const star = (r: number, turn: number) =>
    `<path d="M0 ${-r}L${r * 0.866} ${r / 2}H${-r * 0.866}Z" transform="translate(800 1380) rotate(${turn})" fill="none" stroke="#a8ecff" stroke-width="8"/>`
  const circle =
    ring(600, 10) +
    ring(560, 4) +
    ring(510, 34, '6 26') +
    ring(450, 7) +
    star(450, 0) +
    star(450, 180) +
    ring(224, 8) +
    ring(190, 22, '14 12')
  const sparks = times(160, () => {
    const [angle, far] = [roll(0, 6.28), roll(150, 1000)]
    return `<circle cx="${800 + far * Math.cos(angle)}" cy="${1400 + far * Math.sin(angle)}" r="${roll(2, 10)}" fill="${roll() < 0.7 ? '#bff4ff' : '#ffe08a'}" opacity="${roll(0.3, 1)}"/>`
  })
  return picture(
    down('hall', [0, '#0b0a26'], [0.5, '#2b2c86'], [1, '#0a0820']) +
      round('magic', [0, '#d5fbff'], [0.25, '#58d0ff', 0.75], [1, '#3a5cff', 0]) +
      blur('glow', 18) +
      smoke('power', '#6fb6ff', 43, 0.002, 0.003, 0.48, 3) +
      painterly('ink', 10, 0.03),
    `${fillAll('url(#hall)')}${fillAll('none', 'filter="url(#power)" opacity="0.6"')}${light('magic', 800, 1400, 950)}<g filter="url(#glow)">${circle}</g>${circle}${sparks}` +
      `<g filter="url(#ink)"><path d="M0 2560V2370L400 2300L800 2330L1250 2290L1600 2380V2560Z" fill="#080618"/><path d="M640 2360C600 2150 560 1930 640 1720C600 1700 590 1640 640 1610C690 1590 730 1590 750 1580C720 1540 710 1450 760 1416C810 1390 870 1416 872 1480C872 1530 850 1560 840 1580C880 1590 930 1600 960 1640L1120 1480L1140 1500L1000 1700C970 1730 950 1730 930 1730C950 1900 1010 2110 1050 2360C960 2310 930 2200 890 2100L880 2360H780L770 2110C750 2210 720 2310 640 2360Z" fill="#0a0718"/><path d="M1096 1530L1460 1010L1470 1000L1466 1024L1130 1550Z" fill="#e8fbff"/><path d="M1060 1490l100 80" stroke="#0a0718" stroke-width="18"/></g>`,
  )
}

function summerSky() {
  const roll = dice(127)
  const cloud = (x: number, y: number, s: number) =>
    `<g transform="translate(${x} ${y}) scale(${s})">${times(26, () => `<circle cx="${roll(-260, 260)}" cy="${roll(-150, 60)}" r="${roll(60, 130)}" fill="#fff"/>`)}${times(12, () => `<circle cx="${roll(-240, 240)}" cy="${roll(40, 110)}" r="${roll(50, 90)}" fill="#b9d9f5"/>`)}</g>`
  const petals = times(
    60,
    () =>
      `<ellipse cx="${roll(0, W)}" cy="${roll(300, H)}" rx="${roll(10, 26)}" ry="${roll(6, 13)}" fill="#ffb3cf" transform="rotate(${roll(-40, 40)} 800 1200)"/>`,
  )
  return picture(
    down('sky', [0, '#1f6fd6'], [0.45, '#6fc0f7'], [0.75, '#e3f6ff']) +
      `<linearGradient id="hair" x1="0" x2="0" y1="0" y2="1"><stop offset="0" stop-color="#5a2c6e"/><stop offset="1" stop-color="#b0508c"/></linearGradient>`,
    `${fillAll('url(#sky)')}${cloud(330, 1300, 1.5)}${cloud(1330, 1580, 1.4)}${cloud(720, 1850, 1.7)}<path d="M0 2200h${W}v360H0z" fill="#51688f"/>${times(17, i => `<rect x="${i * 100}" y="2000" width="14" height="210" fill="#3b4d70"/>`)}<rect y="2000" width="${W}" height="20" fill="#3b4d70"/><rect y="2090" width="${W}" height="12" fill="#3b4d70"/>` +
      `<g transform="translate(820 0)"><path d="M-130 2560L-90 2060C-80 1990 80 1990 90 2060L140 2560Z" fill="#f6f8ff"/><path d="M-150 2560L-110 2300H120L170 2560Z" fill="#26365e"/><path d="M-60 2030L0 2120L60 2030L40 2180L0 2140L-40 2180Z" fill="#d9364f"/><circle cy="1880" r="120" fill="#ffe2cf"/><path d="M-150 1960C-190 1700-60 1710 10 1720C130 1700 170 1830 150 1960C250 1960 420 1920 520 2010C420 2000 380 2060 300 2070C220 2090 150 2060 120 2040C140 1960 120 1860 60 1830C0 1870-90 1850-110 1880C-110 1960-100 2010-130 2060C-170 2050-150 2000-150 1960Z" fill="url(#hair)"/><circle cx="-50" cy="1900" r="13" fill="#35204a"/><circle cx="40" cy="1900" r="13" fill="#35204a"/><path d="M-20 1945q16 12 30 0" stroke="#a3485a" stroke-width="6" fill="none"/></g>${petals}`,
    0.08,
  )
}

export const ART = {
  mountains,
  portrait,
  city,
  stillLife,
  colourFields,
  forest,
  ship,
  desert,
  roses,
  storyHills,
  planet,
  summoner,
  summerSky,
}
export type Art = keyof typeof ART
