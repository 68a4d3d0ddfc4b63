// A girl on a roof at sunset, two under one umbrella, and her face in the rain. Soft colours, no black outlines.

import {
  blurred,
  bothSides,
  box,
  chance,
  cloud,
  disc,
  downward,
  faint,
  ground,
  inside,
  limb,
  line,
  many,
  moved,
  outward,
  oval,
  picture,
  shape,
  skyline,
} from './pen.ts'

const SKIN = '#ffe3d3'
const HAIR = '#5a3247'
const CARDIGAN = '#fbe9d7'
const SKIRT = '#4b4585'

/** From behind, standing on the origin. */
const girl = (hair: string) => [
  limb('-20 -150 17, -19 -92 12, -20 -66 13, -17 -14 7', '#eab5a6'),
  limb('20 -150 17, 17 -92 12, 20 -66 13, 22 -14 7', '#eab5a6'),
  limb('-20 -58 13, -17 -14 8', '#fff4ec'),
  limb('20 -58 13, 22 -14 8', '#fff4ec'),
  oval(-18, -6, 12, 9, '#3a2440'),
  oval(23, -6, 12, 9, '#3a2440'),
  shape('M-38-222L-58-128Q8-108 80-138Q56-172 38-222Z', SKIRT),
  line('M-24-210L-32-124M-4-210L-2-120M14-210L28-122M28-210L56-130', 2, '#35306a'),
  limb('-40 -316 15, -58 -256 14, -44 -232 10', '#e6c8c4'),
  limb('40 -316 15, 58 -256 14, 44 -232 10', CARDIGAN),
  shape('M-14-344L-46-328Q-36-270-45-204Q0-192 47-206Q36-270 46-328L14-344Z', CARDIGAN),
  shape('M-46-328Q-36-270-45-204Q-24-198-6-198Q-26-250-14-340Z', '#e6c8c4'),
  line('M-43-214Q0-202 45-216', 2, '#d2aeb0'),
  shape(hair, downward('#7d4658', HAIR, '#8f4d5c')),
  line('M-24-392Q0-404 26-390', 5, '#e9a08c90'),
  shape('M0-366L-20-378L-18-354ZM0-366L22-378L20-354ZM0-366L-6-336L2-342L12-336Z', '#f2607c'),
]

export function rooftop() {
  const next = chance(8)
  const blown =
    'M-35-376C-38-428 36-430 38-380C42-350 70-346 112-352C98-338 84-334 70-334C92-322 112-322 136-328C116-306 88-304 66-310C76-296 92-290 110-288C76-276 46-286 28-300C28-288 34-278 44-270C-10-276-40-320-35-376Z'
  const bird = () =>
    moved(
      `translate(${next(420, 660)} ${next(150, 290)}) scale(${next(0.6, 1.1)})`,
      line('M-14-4Q-6-9 0 1Q6-10 15-7', 2.5, '#6a4478'),
    )
  return picture(
    720,
    800,
    ground(downward('#6d6fcb', '#d58ec4', '#ffb48f', '#ffe3a0', '#ffe3a0')),
    disc(500, 440, 330, outward('#fffbe0', '#ffe6a880', '#ffd09000')),
    blurred(
      2,
      cloud(130, 150, 1.2, '#e7b4dc', '#ffd0b8'),
      cloud(600, 96, 0.9, '#d5a8e0', '#ffc4bc'),
      cloud(660, 350, 0.8, '#ffd2b4', '#fff0c8'),
      cloud(70, 370, 0.8, '#ffc4b4', '#ffe6c0'),
    ),
    blurred(4, disc(500, 440, 54, '#fffef4')),
    many(6, bird),
    faint(0.7, skyline({ width: 720, roofs: [440, 520], wall: '#f0a4a0', size: 0.6 })),
    skyline({ width: 720, roofs: [500, 580], wall: '#c97fa4', windows: '#ffe0b0', size: 0.7 }),
    skyline({ width: 720, roofs: [580, 650], wall: '#8e5f9c', windows: '#ffd48e', size: 0.9 }),
    box(0, 690, 720, 110, downward('#b8809c', '#5e4478')),
    box(0, 676, 720, 22, '#54396c'),
    line('M0 676H720', 3, '#ffd2a0'),
    line(`M0 540H720M0 572H720${many(13, n => `M${n * 60 + 4} 540V676`)}`, 6, '#4a3260'),
    line('M0 537H720', 2, '#ffe0b0'),
    shape('M236 756L130 800H250L298 756Z', '#3f2c5c80'),
    moved(
      'translate(266 762) scale(1.04)',
      blurred(5, moved('translate(5 -3)', shape(blown, '#fff0b8'))),
      girl(blown),
      line('M30-400Q70-372 124-376M40-330Q90-300 140-306', 1.5, '#ffd9a8'),
    ),
  )
}

function bokeh(seed: number, count: number, bottom: number) {
  const next = chance(seed)
  const colours = ['#ffd58a', '#ff9fb8', '#9fe3ff', '#fff3d0']
  return blurred(
    3,
    many(count, n =>
      faint(next(0.2, 0.65), disc(next(0, 720), next(bottom - 400, bottom), next(8, 34), colours[n % 4])),
    ),
  )
}

function downpour(seed: number, count: number) {
  const next = chance(seed)
  return many(count, () => {
    const length = next(24, 70)
    return faint(
      next(0.2, 0.6),
      line(`M${next(0, 740)} ${next(-30, 800)}l${-length * 0.16} ${length}`, next(1, 2.2), '#f0f8ff'),
    )
  })
}

export function umbrella() {
  const next = chance(12)
  const canopy =
    'M-210 0C-190-100-90-140 0-140C90-140 190-100 210 0Q166-20 124 10Q66-16 0 14Q-66-16-124 10Q-166-20-210 0Z'
  const boy = [
    limb('-22 -200 23, -22 -104 17, -20 -22 13', '#27305c'),
    limb('22 -200 23, 24 -104 17, 26 -22 13', '#2f3a6c'),
    oval(-21, -7, 15, 10, '#e8ecf8'),
    oval(27, -7, 15, 10, '#e8ecf8'),
    limb('50 -352 17, 66 -280 15, 52 -226 12', '#4f8f9c'),
    limb('-50 -352 17, -72 -288 15, -76 -318 11', '#3f7488'),
    limb('0 -400 14, 0 -376 15', '#eab5a6'),
    shape('M-18-384L-58-366Q-46-280-56-176Q0-162 56-176Q46-280 58-366L18-384Z', downward('#62a8b0', '#3f7488')),
    line('M-24-378Q0-366 24-378M0-250V-170M-44-262H44', 3, '#2f5a74'),
    bothSides(oval(33, -414, 6, 10, '#eab5a6')),
    shape('M-34-418C-48-478 44-482 35-418L28-398L20-402L12-388L2-396L-10-388L-18-402L-27-396Z', '#2b2440'),
  ]
  const couple = [
    line('M346 290L360 450', 5, '#3a2c48'),
    moved('translate(428 716) scale(.88)', boy),
    moved(
      'translate(298 716) scale(.88) rotate(2)',
      girl(
        'M-35-376C-38-428 36-430 38-380C40-340 48-310 40-272L28-284L20-262L6-278L-6-260L-18-278L-30-264L-34-286L-44-274C-46-310-36-340-35-376Z',
      ),
    ),
    moved(
      'translate(350 304) rotate(-7) scale(.98)',
      line('M0-138v-22', 6, '#3a2c48'),
      shape(canopy, downward('#ff8f98', '#ec4262')),
      shape('M0-140Q-100-110-124 10Q-66-16 0 14ZM0-140C90-140 190-100 210 0Q166-20 124 10Q100-110 0-140Z', '#ffffff28'),
      line('M0-140Q-100-110-124 10M0-140V14M0-140Q100-110 124 10', 2, '#c22c50'),
      line('M-172-52Q-134-112-56-128', 5, '#ffe0e0b0'),
    ),
  ]
  const lamp = (x: number, y: number) =>
    disc(x, y, 110, outward('#fff3d0e0', '#ffd58a40', '#ffd58a00')) +
    line(`M${x} ${y + 16}V610`, 6, '#3a3c74') +
    disc(x, y, 17, '#fffbe8')
  return picture(
    720,
    800,
    ground(downward('#39458f', '#6f74bd', '#d3a2c8', '#f5c1bc')),
    blurred(5, skyline({ width: 720, roofs: [190, 420], wall: '#5f62a8c0', windows: '#ffe0b0', size: 1.5 })),
    bokeh(2, 46, 590),
    box(0, 600, 720, 200, downward('#9a88c0', '#353a7c')),
    blurred(
      7,
      many(20, n => box(next(0, 720), 606, next(8, 24), next(60, 190), ['#ffd58a70', '#ff9fb860'][n % 2])),
    ),
    lamp(76, 250),
    lamp(650, 310),
    blurred(4, faint(0.35, moved('translate(0 1432) scale(1 -1)', couple))),
    many(16, () =>
      moved(
        `translate(${next(0, 720)} ${next(630, 790)}) scale(${next(0.5, 1.3)})`,
        line('M-24 0a24 5 0 1 0 48 0a24 5 0 1 0-48 0', 1.5, '#e8ecff80'),
      ),
    ),
    disc(356, 400, 220, outward('#ffe6c890', '#ffe6c800')),
    couple,
    downpour(5, 170),
  )
}

function softEye() {
  const white = 'M38 22C44-14 76-26 104-20C120-16 130-4 134 8C126 36 104 48 82 48C60 48 44 38 38 22Z'
  return [
    shape(white, '#ffffff'),
    inside(
      white,
      oval(84, 12, 30, 36, downward('#3d2244', '#8a4a78', '#f4b0a8')),
      oval(84, 8, 13, 17, '#2c1634'),
      shape('M30 14Q80-20 140 8V-40H30Z', '#5a327040'),
    ),
    shape(
      'M34 24C40-22 80-34 108-26L126-30L122-20L148-14L138-4Q140 12 130 24Q132 4 118-6C90-24 50-14 34 24Z',
      '#3a1f36',
    ),
    line('M62 48Q92 56 116 40M52-26Q84-46 118-36', 2, '#b0706c'),
    shape('M36-72Q86-92 136-60Q86-80 37-65Z', HAIR),
    blurred(12, oval(100, 86, 46, 20, '#ff8fa090')),
    line('M80 94l7-15M96 95l7-15M112 94l7-15', 2, '#ee7f90'),
  ]
}

export function rain() {
  const head =
    'M-160-90C-170-240 170-240 160-90C166 10 154 90 120 132C84 176 34 208 0 210C-34 208-84 176-120 132C-154 90-166 10-160-90Z'
  const fringe =
    'M0-262C-150-266-212-160-204-20C-200 90-176 170-190 270C-146 200-140 90-146-10C-142-50-130-84-114-112C-114-84-108-60-96-40C-88-80-74-110-56-136C-54-96-40-58-14-28C-18-66-12-104 4-138C16-100 38-66 70-44C60-76 58-106 62-134C96-106 130-66 146-10C140 90 146 200 190 270C176 170 200 90 204-20C212-160 150-266 0-262Z'
  const drop = (x: number, y: number, size: number) =>
    moved(
      `translate(${x} ${y}) scale(${size})`,
      shape('M0-16C10 0 10 11 0 11C-10 11-10 0 0-16Z', '#d6efffd0'),
      disc(-2, 3, 2.4, '#ffffff'),
    )
  return picture(
    720,
    800,
    ground(downward('#4a68b0', '#86a2d8', '#d6bfe0')),
    bokeh(7, 40, 420),
    bokeh(11, 30, 800),
    moved(
      'translate(360 350) rotate(5)',
      blurred(14, oval(0, -40, 222, 236, '#fff0e080')),
      shape(
        'M0-256C-190-256-230-100-222 60C-218 180-256 280-226 400H226C256 280 218 180 222 60C230-100 190-256 0-256Z',
        downward(HAIR, '#3a2040'),
      ),
      shape('M-50 170L-56 270L-120 310L0 420L120 310L56 270L50 170Z', SKIN),
      shape('M-50 170L-53 226Q0 262 54 236L50 170Z', '#eab0a6'),
      bothSides(
        shape('M-1 380L70 278C140 304 226 316 250 380L290 520H-1Z', downward(CARDIGAN, '#dcc0cc')),
        shape('M0 352L58 256L104 296L66 384Z', '#ffffff'),
        line('M0 352L66 384L104 296M190 400l10 90', 2.5, '#c3a8c0'),
        shape('M0 366L62 392L50 430L0 386L34 470L8 462Z', '#f2607c'),
      ),
      disc(0, 374, 14, '#d94468'),
      shape(head, SKIN),
      inside(head, moved('translate(4 22)', shape(fringe, '#f3bfb2'))),
      line('M-146 80C-120 150-40 206 0 210C40 206 120 150 146 80', 2.5, '#c98884'),
      bothSides(softEye()),
      [-96, 72].map(x => oval(x, 0, 10, 8, '#ffffff') + disc(x + 25, 28, 4, '#ffffff')),
      line('M4 84l4 9l-8 4', 2.5, '#d08c84'),
      shape('M-28 136Q0 143 28 134Q20 162 0 162Q-20 162-28 136Z', '#e0687c'),
      shape('M-23 138Q0 144 23 136L20 144Q0 149-20 145Z', '#ffffff'),
      shape(fringe, downward('#8f5468', HAIR, HAIR, '#8f4d5c')),
      inside(
        fringe,
        blurred(5, line('M-166-130Q0-240 166-130', 20, '#e9b0b080')),
        line(
          'M0-250Q-100-210-114-112M0-250Q-46-200-56-136M0-250Q10-200 4-138M0-250Q56-200 62-134M-30-250Q-190-180-172 60M30-250Q190-180 172 60',
          2,
          '#3a204080',
        ),
      ),
      line('M118-118l52 22M112-100l54 14', 7, '#ffd36e'),
      drop(-112, 112, 1),
      drop(124, 62, 0.7),
      drop(-170, -70, 0.9),
      drop(186, 150, 1),
    ),
    downpour(3, 130),
  )
}
