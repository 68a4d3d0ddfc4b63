// A swordswoman's stare, her blow, and her leap over the roofs.

import {
  blurred,
  bothSides,
  box,
  burst,
  chance,
  cloud,
  disc,
  downward,
  faint,
  ground,
  halftone,
  INK,
  inside,
  limb,
  line,
  many,
  moved,
  outward,
  oval,
  picture,
  rays,
  shape,
} from './pen.ts'

const SKIN = '#ffe0c7'
const SHADE = '#eda996'
const HAIR = '#232a5c'
const RED = '#e0323f'

function eye(side: 1 | -1) {
  const white = 'M-125 34C-90-26-10-66 70-62C110-58 138-40 150-22C138 40 92 84 15 86C-50 86-100 66-125 34Z'
  return moved(
    `translate(${575 + side * 255} 285) scale(${side} 1)`,
    shape(white, '#ffffff'),
    inside(
      white,
      oval(0, 2, 72, 84, downward('#3a0b24', '#a3182f', '#f2592b', '#ffd35c'), 7),
      moved(
        'translate(0 2) scale(.72 .84)',
        many(36, n => moved(`rotate(${n * 10})`, line(`M0 50v${n % 2 ? 22 : 38}`, 2, '#6b102880'))),
      ),
      shape('M-46 44Q0 92 46 44Q0 66-46 44Z', '#fff0a8'),
      oval(0, -4, 27, 38, '#1e0716'),
      shape('M-140 56C-70-6 50-44 160 4V-90H-140Z', '#3b2a6b48'),
      oval(side * -34, -16, 21, 16, '#ffffff'),
      disc(side * 38, 34, 8, '#ffffff'),
      disc(side * 22, 52, 4, '#ffffff'),
    ),
    shape(
      'M-134 42C-100-36-14-84 72-80L104-92L100-76L146-78L134-62L186-54L160-34C162-6 146 26 126 48C138 20 142-6 136-24C90-62-40-66-134 42Z',
      INK,
    ),
    shape('M-62 80Q30 104 108 58Q40 92-62 80Z', INK, 3),
    line('M62 88l6 13M88 76l10 12M-96-34Q-36-92 50-100', 3.5, '#6e3238'),
    shape('M-170-52C-90-128 40-172 176-158C50-150-70-104-150-36Z', '#161a3d'),
    line('M-186-30q6-26-4-46', 3.5, '#8c4a48'),
    blurred(16, oval(36, 150, 104, 26, '#ff7f8870')),
    many(7, n => line(`M${-24 + n * 20} 164l14-30`, 3, '#d9586a')),
  )
}

export function eyes() {
  const fringe =
    'M0 0V500H60C40 440 44 380 58 320C70 390 92 450 128 500C96 380 104 220 160 96C166 130 176 160 196 190C208 130 232 84 268 50C286 100 318 140 364 170C352 124 356 84 372 46C416 120 470 176 520 200C504 160 498 126 500 96C524 190 560 270 618 326C596 240 606 160 640 88C652 126 672 158 704 182C704 126 722 80 754 42C780 96 822 136 880 160C862 122 858 86 866 54C916 92 952 140 972 198C988 164 994 130 994 98C1048 220 1056 380 1024 500C1060 450 1082 390 1092 322C1106 380 1108 440 1092 500H1150V0Z'
  const next = chance(4)
  return picture(
    1150,
    500,
    ground(downward('#f9c9ad', SKIN, SKIN)),
    moved('translate(16 34)', shape(fringe, SHADE), faint(0.35, shape(fringe, halftone('#a0505c', 8, 1.7)))),
    eye(-1),
    eye(1),
    shape('M588 380Q596 440 616 474L584 492Q596 440 588 380Z', SHADE),
    line('M606 456l10 18l-18 13', 3.5, '#8c4a48'),
    moved(
      'translate(905 446) rotate(-14)',
      box(-62, -20, 124, 40, '#fff6e6', 3.5, 12),
      box(-20, -20, 40, 40, '#ecd9bd', 2.5),
    ),
    shape(fringe, downward('#3a4796', HAIR, HAIR, '#14173a'), 5),
    inside(
      fringe,
      many(46, n =>
        shape(
          `M${n * 25 + next(0, 14)} ${next(-10, 14)}q-9 26 ${(n - 23) * 0.7} ${next(40, 76)}q6-34 ${(23 - n) * 0.7} -50Z`,
          '#8ea5f0b0',
        ),
      ),
      line(
        'M110 0Q30 170 58 320M200 0Q170 50 160 96M490 0Q490 50 500 96M560 0Q540 150 600 290M680 0Q650 50 640 88M960 0Q986 50 994 98M1050 0Q1120 170 1092 322',
        3,
      ),
    ),
    line('M430 0Q410 130 470 262M790 0Q770 110 716 236', 3, HAIR),
  )
}

function fist() {
  const finger = (x: number, top: number, wide: number, tall: number) => {
    const outline = `M${x} ${top + 44}Q${x} ${top} ${x + wide / 2} ${top - 4}Q${x + wide} ${top} ${x + wide} ${top + 44}L${x + wide - 5} ${top + tall - 30}Q${x + wide - 6} ${top + tall} ${x + wide / 2} ${top + tall}Q${x + 6} ${top + tall} ${x + 4} ${top + tall - 30}Z`
    return [
      shape(outline, SKIN),
      inside(
        outline,
        shape(`M${x - 9} ${top + 74}Q${x + wide / 2} ${top + 54} ${x + wide + 9} ${top + 70}V-300H${x - 9}Z`, RED, 5),
        shape(
          `M${x + wide - 22} ${top - 9}Q${x + wide - 10} ${top + tall - 40} ${x} ${top + tall - 30}V400H400V-300Z`,
          '#7a1f4050',
        ),
      ),
      line(`M${x + 16} ${top + 32}q4-16 22-18`, 7, '#ffc2b8'),
      line(`M${x + 24} ${top + tall - 58}q16 7 32 0M${x + 28} ${top + tall - 46}q12 5 24 0`, 3, '#a5584f'),
      shape(outline, 'none', 8),
    ].join('')
  }
  const thumb =
    'M178-20C226 20 226 104 170 146C120 180 30 182-22 168C-62 156-60 100-16 94C30 88 84 96 122 76C150 56 150 10 178-20Z'
  return [
    shape('M-160-20C-190 80-150 150-70 166L150 140L176-60Z', '#a01d33', 8),
    finger(-186, -112, 80, 190),
    finger(-110, -144, 92, 232),
    finger(80, -142, 96, 226),
    finger(-20, -162, 100, 254),
    shape(thumb, SKIN),
    inside(
      thumb,
      shape('M-70 140Q150 170 200 20L260 200H-70Z', SHADE),
      shape('M110 60Q150 110 128 190H280V-60H110Z', RED, 5),
      shape('M120 150Q200 120 206 20L260 200Z', '#7a1f4070'),
    ),
    shape('M-30 112Q-6 102 22 108Q30 128 20 144Q-6 148-28 140Q-38 126-30 112Z', '#fff1ea', 3),
    line('M72 112q9 18 2 38', 3, '#a5584f'),
    shape(thumb, 'none', 8),
  ]
}

export function impact() {
  const next = chance(9)
  const shard = (n: number) =>
    moved(
      `rotate(${n * 14 + next(0, 9)}) translate(${next(270, 500)}) rotate(${next(-40, 40)}) scale(${next(0.25, 1.05)})`,
      shape('M-44 0L-6-28L38-18L48 14L4 30Z', '#3d3568', 5),
      shape('M-44 0L-6-28L2-2L4 30Z', '#ffb45e', 3),
    )
  return picture(
    900,
    700,
    ground(outward('#ffe27a', '#ff9d3c', '#e23d45', '#4a1550')),
    faint(0.25, ground(halftone('#4a1550', 9, 2))),
    moved(
      'translate(450 350)',
      rays(70, 190, 0.012, '#2a0f38'),
      burst(15, 420, '#ffd23e', 6),
      burst(19, 350, '#fffdf0'),
      rays(44, 130, 0.008, '#ffffff'),
      moved('rotate(-18)', line('M-400 0a400 170 0 1 0 800 0a400 170 0 1 0-800 0', 9, '#8fe9ffd0')),
      many(26, shard),
      moved('rotate(-10) scale(1.04) translate(-10 -6)', fist()),
    ),
  )
}

function swordswoman() {
  const coat = '#f4f0ff'
  return [
    shape(
      'M372 292C300 262 262 330 190 296C140 272 96 290 44 262L74 304L30 316C110 350 150 318 204 340C270 364 310 306 376 318Z',
      RED,
      4,
    ),
    shape(
      'M370 306C316 320 290 388 214 386C176 384 150 404 118 428L166 422L152 448C186 412 230 424 276 400C322 376 336 336 378 322Z',
      '#a81f38',
      4,
    ),
    shape(
      'M384 226C350 170 290 206 226 164C240 190 258 204 280 212C246 216 214 210 182 196C210 236 262 246 300 240C284 252 264 258 240 260C300 280 344 240 376 246Z',
      HAIR,
      4,
    ),
    limb('372 330 17, 318 366 17, 264 352 10', '#c9c2ec', 4),
    shape('M268 342L236 334L228 342L244 348L226 354L232 362L266 363Z', SKIN, 3.5),
    limb('352 452 29, 300 538 21, 256 572 18, 206 620 9', '#1d2250', 4),
    limb('240 588 14, 206 620 10, 184 658 6', '#e9e2d0', 4),
    line('M400 396L236 486', 13),
    shape('M340 420C300 440 262 444 228 436C250 470 286 486 324 484L384 470Z', '#c9c2ec', 4),
    limb('372 452 30, 474 430 22, 452 486 18, 432 528 9', '#2f3878', 4),
    limb('444 502 14, 432 528 10, 456 560 6', '#e9e2d0', 4),
    shape('M366 312C346 336 350 376 342 416L334 462Q372 478 410 440L396 416C412 384 432 356 416 318Z', coat, 4),
    shape('M366 316C348 340 352 380 342 416L362 420C370 380 364 350 378 322Z', '#c9c2ec'),
    line('M384 322L404 362L380 408M414 326L404 362', 3.5),
    shape('M342 402L400 406L400 428L338 426Z', RED, 4),
    blurred(9, shape('M478 196Q400 84 250 46Q380 104 466 206Z', '#8fe9ff')),
    shape('M478 198Q398 92 250 46Q382 108 468 208Z', '#f4fdff', 3),
    line('M474 204L512 252', 12),
    line('M460 214L488 192', 9, '#d99a2b'),
    limb('476 290 12, 492 232 9, 492 226 12', SKIN, 4),
    shape('M400 318L468 280L488 296C486 330 470 356 446 366L410 350Z', coat, 4),
    shape('M376 250C372 280 388 304 412 306C428 298 436 278 436 250Z', SKIN, 4),
    shape(
      'M380 290C356 268 362 222 400 216C432 212 450 240 442 270L432 252L426 270L414 250L404 270L396 256L392 294Z',
      HAIR,
      4,
    ),
    line('M402 274l13 4M424 278l8-3', 4),
    line('M413 294l8-1', 2.5),
    line('M380 222l-8 18', 8, RED),
    shape('M368 294Q392 316 422 306L424 326Q390 338 362 316Z', RED, 4),
  ]
}

function pagoda(x: number, y: number, size: number, wall: string) {
  const storey = (n: number) =>
    moved(
      `translate(0 ${n * 62}) scale(${1 + n * 0.2} 1)`,
      bothSides(
        shape('M-1-34Q30-4 92-10Q80 14 44 16V62H-1Z', wall),
        box(8, 22, 10, 16, '#ffc163'),
        box(24, 22, 10, 16, '#ff9d4a'),
      ),
    )
  return moved(
    `translate(${x} ${y}) scale(${size})`,
    line('M0-30V-96M-8-52H8M-6-66H6M-4-78H4', 5, wall),
    many(5, storey),
  )
}

export function leap() {
  const next = chance(3)
  const moon = 'M120 340a262 262 0 1 0 524 0a262 262 0 1 0-524 0'
  return picture(
    720,
    900,
    ground(downward('#12164a', '#2c3590', '#6b4fae', '#f08a9b')),
    many(90, () => disc(next(0, 720), next(0, 640), next(0.6, 2), '#ffffffc0')),
    blurred(34, disc(382, 340, 282, '#ffe9c0a0')),
    shape(moon, downward('#fffbe6', '#ffe3a6')),
    inside(
      moon,
      blurred(
        5,
        many(16, () => disc(next(130, 640), next(80, 600), next(12, 46), '#e8bf8638')),
      ),
    ),
    cloud(620, 570, 1.1, '#d9b4e6', '#9a78c8'),
    cloud(60, 690, 1.2, '#d9a8dc', '#a273c0'),
    shape('M0 800L110 730L190 776L330 690L450 780L560 736L720 810V900H0Z', '#5a3f96'),
    pagoda(350, 812, 0.5, '#33286e'),
    pagoda(90, 826, 0.9, '#1d1848'),
    pagoda(600, 736, 1.15, '#14112f'),
    moved('translate(-30 -14) scale(1.12)', swordswoman()),
    many(30, () =>
      moved(
        `translate(${next(0, 720)} ${next(380, 860)}) rotate(${next(0, 180)})`,
        shape('M-9 0Q0-8 9 0Q0 6-9 0Z', '#ffc9dc'),
      ),
    ),
  )
}
