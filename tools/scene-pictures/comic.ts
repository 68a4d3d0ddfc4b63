// A giant robot in the city, the hero who flies to meet it, and his face.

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
  skyline,
} from './pen.ts'

const SUIT = '#12a5a0'
const SUIT_SHADE = '#0a6b78'
const GOLD = '#ffcb2e'
const CAPE = '#f2622a'
const SKIN = '#c98552'

function machine() {
  const [light, steel, dark] = ['#d3dcec', '#93a3c4', '#414a75']
  const half = [
    limb('76 660 44, 104 800 40', dark, 6),
    shape('M52 770H160L196 1010H44Z', steel, 7),
    shape('M128 774H158L192 1010H146Z', dark),
    disc(106, 776, 42, light, 7),
    disc(106, 776, 14, CAPE, 5),
    limb('196 380 34, 232 510 30', dark, 6),
    line('M178 440l58-16M184 464l58-16M190 488l58-16', 5),
    shape('M190 510L270 496L292 640L186 650Z', steel, 7),
    shape('M250 503L268 499L289 638L260 640Z', dark),
    shape('M188 588L282 578L286 604L187 614Z', GOLD, 5),
    shape('M192 650L170 706L196 752L204 706L224 676L250 674L266 706L256 756L296 706L286 642Z', light, 7),
    shape('M-2 520H84L74 630H-2Z', dark),
    line('M84 520L74 630M0 566H80M0 592H77', 6),
    shape('M-2 618H112L124 668L44 690L28 724H-2Z', steel),
    line('M0 618H112L124 668L44 690L28 724H0', 7),
    shape('M-2 306H150L168 400L112 540H-2Z', steel),
    shape('M-2 306H150L156 340H-2Z', light),
    shape('M166 400L112 540H-2V512H92Z', dark),
    line('M0 306H150L168 400L112 540H0M88 376h50M88 396h46M88 416h40', 7),
    shape('M132 372C124 290 170 262 214 268C262 276 284 330 276 386Z', '#d8352f', 7),
    line('M156 322q8-30 42-34', 9, '#ffb199'),
    many(4, n => disc(156 + n * 32, 356 + n * 3, 6, GOLD, 3)),
    line('M84 196L122 96', 7),
    disc(122, 96, 11, GOLD, 5),
    box(70, 176, 30, 70, '#d8352f', 6, 8),
    shape('M-2 122C50 122 78 146 80 190L74 270L48 312H-2Z', light),
    shape('M56 138Q78 156 80 190L74 270L48 312H30L58 262Z', steel),
    line('M0 122C50 122 78 146 80 190L74 270L48 312H0', 7),
    shape('M-2 194L68 172L64 222L-2 232Z', INK),
    blurred(9, shape('M8 202L62 182L58 216L12 222Z', '#ff3b2e')),
    shape('M14 206L56 192L54 212L16 217Z', '#fff2a0'),
    shape('M-2 252H46L36 292H-2Z', INK),
    line('M9 260v24M27 260v24', 8, GOLD),
  ]
  return [
    bothSides(half),
    disc(0, 424, 62, INK),
    blurred(14, disc(0, 424, 58, '#4ff0ff')),
    disc(0, 424, 46, outward('#ffffff', '#c8fbff', '#2cc8ee'), 5),
    line('M0 124v52', 7),
  ]
}

export function robot() {
  return picture(
    600,
    1000,
    ground(downward('#5a1d7a', '#d8354f', '#ff9a2e', '#ffd94a')),
    moved('translate(300 220)', faint(0.2, rays(22, 10, 0.09, '#fff2a0'))),
    faint(0.28, ground(halftone('#4a1060', 12, 2.8))),
    skyline({ width: 600, roofs: [600, 780], wall: '#a8325c', windows: '#ffb347' }),
    moved('translate(300 10) rotate(2) scale(.96)', machine()),
    moved('translate(110 880)', burst(11, 110, CAPE, 5), burst(9, 66, '#fff2a0')),
    skyline({ width: 600, roofs: [850, 950], wall: '#2a1d52', windows: GOLD, outline: 4, size: 1.15 }),
  )
}

function flier() {
  const body =
    'M872 168C820 150 770 176 720 206C690 222 660 226 636 236L646 296C690 290 716 278 748 276C800 276 860 270 892 236Z'
  return [
    shape(
      'M868 168C790 96 700 136 610 92C540 58 470 90 392 56C420 88 424 106 408 124C446 130 456 150 440 176C490 168 520 184 520 214C620 196 720 220 800 200Z',
      CAPE,
      6,
    ),
    shape(
      'M850 170C740 140 640 160 470 112C600 172 720 164 850 176ZM820 186C720 176 620 190 500 176C620 200 720 196 820 192Z',
      '#a62a22',
    ),
    limb('660 272 29, 590 338 21, 534 330 20', SUIT_SHADE, 5),
    limb('540 330 21, 476 322 12, 432 342 8', '#d99a1c', 5),
    limb('654 260 32, 590 266 30, 528 274 20, 486 276 22', SUIT, 5),
    limb('482 276 23, 404 284 12, 352 304 7', GOLD, 5),
    line('M630 246Q580 246 540 262', 5, '#8ff0e0'),
    limb('878 190 26, 934 170 23, 972 160 17, 1004 150 19', SUIT, 5),
    limb('1006 149 20, 1052 136 14', GOLD, 5),
    shape('M1048 118L1078 106Q1094 106 1098 120L1100 140Q1096 152 1082 154L1056 156Z', GOLD, 5),
    line('M1082 120l14-3M1084 132l14-2M1084 143l13-1', 3),
    shape(body, SUIT),
    inside(
      body,
      shape('M630 280Q800 250 900 214V310H630Z', SUIT_SHADE),
      shape('M672 210L696 204L708 296L682 300Z', GOLD, 4),
      shape('M886 216L838 232L850 244L800 262L872 252L860 240Z', GOLD, 3),
    ),
    shape(body, 'none', 6),
    limb('866 180 17, 884 152 16', SKIN, 5),
    shape('M858 124C856 90 912 80 922 114L924 128L930 140L922 144L922 164Q904 176 884 166Q862 152 858 124Z', SKIN, 5),
    shape('M868 116L922 110L925 130L906 134L878 134Z', SUIT_SHADE, 3),
    shape('M898 120L916 118L913 126L902 127Z', '#ffffff'),
    shape('M866 144L846 128L832 126L846 112L830 100L854 96L846 80C880 74 920 76 926 104Q900 98 882 110L876 134Z', INK),
    line('M906 154l14-2', 3),
    limb('836 204 29, 796 236 22, 764 258 17', SUIT, 5),
    limb('764 260 17, 790 292 16, 818 308 12, 834 314 17', GOLD, 5),
    line('M846 190q-16-8-30 6', 5, '#8ff0e0'),
    disc(858, 178, 10, GOLD, 4),
  ]
}

export function fly() {
  const next = chance(6)
  return picture(
    1400,
    490,
    ground(downward('#1d6fe0', '#52b8f5', '#d6f4ff')),
    faint(0.3, ground(halftone('#1247b0', 12, 2.5))),
    cloud(220, 150, 1.2, '#ffffff', '#c3e4fb'),
    cloud(1230, 270, 1.3, '#ffffff', '#c3e4fb'),
    cloud(760, 370, 1.5, '#ffffff', '#c3e4fb'),
    skyline({ width: 1400, roofs: [330, 420], wall: '#6f9be0', windows: '#d6f4ff', size: 0.8 }),
    skyline({ width: 1400, roofs: [400, 470], wall: '#2b3a8c', windows: GOLD, outline: 4 }),
    many(16, () => shape(`M${next(380, 560)} ${next(190, 350)}l-560 ${next(56, 64)}v7Z`, '#ffffffd0')),
    moved('translate(-20 -14) scale(1.08)', flier()),
  )
}

export function face() {
  const head =
    'M0-230C110-230 160-160 158-50L150 70C146 120 120 160 76 206Q40 226 0 226Q-40 226-76 206C-120 160-146 120-150 70L-158-50C-160-160-110-230 0-230Z'
  return picture(
    740,
    600,
    ground('#ffd23e'),
    moved('translate(370 300)', rays(18, 10, 0.11, '#ff9a2e')),
    faint(0.45, ground(halftone('#e23a2e', 14, 3))),
    moved(
      'translate(370 286) rotate(-5) scale(.98)',
      bothSides(
        shape('M90 150L250 96L226 240L400 300V380H0Z', CAPE, 8),
        shape('M110 170L222 130L200 240L110 260Z', '#a62a22'),
      ),
      shape('M-104 140L-116 250L-300 330V390H300V330L116 250L104 140Z', SUIT, 8),
      shape('M-104 140L-110 236Q0 320 110 236L104 140Z', '#8d5234', 7),
      bothSides(disc(196, 284, 26, GOLD, 7), shape('M150-30C186-56 190 0 176 40Q166 70 146 66Z', SKIN, 7)),
      shape(head, SKIN),
      inside(
        head,
        shape('M90-240Q140-60 112 50L74 104Q90 170 20 230H200V-240Z', '#9c5c38'),
        faint(0.3, shape('M-200-240H200V240H-200Z', halftone('#7a2f20', 9, 1.9))),
      ),
      shape(head, 'none', 8),
      shape('M0-46L60-82L178-112L160-10L104 40L40 28L0 2L-40 28L-104 40L-160-10L-178-112L-60-82Z', SUIT_SHADE, 8),
      line('M-154-92L-66-68', 7, '#5fe0d4'),
      bothSides(
        shape('M34-12L126-48Q122-2 86 6Q56 8 34-12Z', '#ffffff', 6),
        inside('M34-12L126-48Q122-2 86 6Q56 8 34-12Z', disc(78, -22, 20, '#5a3418', 4), disc(78, -22, 9, INK)),
        shape('M18-22L30-40L142-72L130-44Z', INK),
        line('M12-62l6-30M56 84q22 20 24 50M118 62l-22 34', 4.5),
      ),
      disc(-84, -18, 4.5, '#ffffff'),
      disc(72, -18, 4.5, '#ffffff'),
      shape('M12 14L34 72L8 88L-22 80L14 70Z', '#7d4429'),
      line('M-34 66q-6 14 12 14l22 9l22-9q18 0 12-14', 6),
      shape('M-62 130Q0 110 62 126Q64 146 52 154Q0 146-52 158Q-64 150-62 130Z', '#ffffff', 7),
      line('M-56 142Q0 130 58 139M-30 125v26M0 121v27M30 123v26', 2.5),
      oval(0, 176, 28, 5, '#5e3020'),
      line('M0 200v14', 4),
      shape(
        'M-156-40C-200-130-186-220-120-252L-134-280L-70-270C0-310 120-300 160-232L196-236L178-190C194-140 176-90 158-40L146-124Q120-140 108-170C60-140 20-150-4-166C-8-140-26-122-54-116C-40-136-44-156-58-170Q-100-170-142-124Z',
        INK,
      ),
      line(
        'M-130-196Q-90-246-20-250M-84-204Q-40-230 20-228M30-262Q100-256 136-210M40-196Q80-196 104-212',
        7,
        '#3f5fc4',
      ),
    ),
  )
}
