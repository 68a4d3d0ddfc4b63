import { clamp } from '../../../common/values.ts'
import type {
  Block,
  ClassicDesign,
  Cover,
  Group,
  GroupName,
  Layout,
  PlacedBlock,
  PlacedBox,
  SetBlock,
} from './record.ts'
import { setBlock } from './setting.ts'

/** Layouts are made for 2:3; a cover less tall has less room for type. */
export const shape = (W: number, H: number) => clamp(H / W / 1.5, 0.62, 1.07)

/** Free at the top and at the foot, of the cover's height. */
const EDGE = 0.015

type Item = { block: Block; set: SetBlock }

function placeAt({ block, set }: Item, y0: number, W: number): PlacedBlock {
  const shift = { left: 0, center: 0.5, right: 1 }[block.align] ?? 0.5
  const x0 = block.x * W - shift * set.width
  const [x1, y1] = [x0 + set.width, y0 + set.height]
  return { block, set, x0, y0, x1, y1, cx: (x0 + x1) / 2, cy: (y0 + y1) / 2 }
}

/** A rule stands between words or alone. */
const isKept = ({ block }: Item, i: number, items: Item[]) => {
  const hasWords = (item: Item) => item.block.role !== 'rule'
  if (block.role !== 'rule' || items.length === 1) return true
  return items.slice(0, i).some(hasWords) && items.slice(i + 1).some(hasWords)
}

/** Vowel marks over the first line and letters that hang from the last one stay on the cover. */
const inside = (y0: number, items: Item[], total: number, H: number) =>
  clamp(y0, items[0].set.above + EDGE * H, H - EDGE * H - total - items[items.length - 1].set.below)

function stack(items: Item[], { y, anchor }: Group, W: number, H: number, k: number) {
  const kept = items.filter(isKept)
  // Never so little that a script's tall capitals run into the line above.
  const gapOf = ({ block, set }: Item, i: number) => {
    if (!i) return 0
    const reach = kept[i - 1].set.below + set.above
    return Math.max(block.gap * W * k, reach && reach + 0.012 * W)
  }
  const total = kept.reduce((sum, item, i) => sum + gapOf(item, i) + item.set.height, 0)
  const usual = y * H - total * ({ top: 0, middle: 0.5, bottom: 1 }[anchor] ?? 0)
  const y0 = kept[0]?.block.whole ? inside(usual, kept, total, H) : usual
  let foot = y0
  const placed = kept.map((item, i) => {
    const at = placeAt(item, foot + gapOf(item, i), W)
    foot = at.y1
    return at
  })
  const x0 = placed.length ? Math.min(...placed.map(each => each.x0)) : 0
  const x1 = placed.length ? Math.max(...placed.map(each => each.x1)) : 0
  return { y0, y1: foot, x0, x1, items: placed }
}

/** One pass, its type smaller by `squeeze`. `fits` is false when groups meet or leave the cover. */
function pass(
  ctx: CanvasRenderingContext2D,
  cover: Cover,
  design: ClassicDesign,
  W: number,
  H: number,
  squeeze: number,
) {
  const k = shape(W, H)
  const stacks = new Map<GroupName, Item[]>()
  const free: PlacedBlock[] = []
  for (const block of design.blocks) {
    if (block.hidden) continue
    const scale = block.role === 'title' ? k * squeeze : Math.sqrt(k) * Math.max(0.78, squeeze)
    const set = setBlock(ctx, cover, block, W, scale)
    if (!set) continue
    if (block.group && design.groups[block.group])
      stacks.set(block.group, [...(stacks.get(block.group) ?? []), { block, set }])
    else free.push(placeAt({ block, set }, block.y * H - set.height / 2, W))
  }

  const groups: Layout['groups'] = {}
  for (const [name, items] of stacks) groups[name] = stack(items, design.groups[name]!, W, H, k)
  const order = Object.values(groups).sort((a, b) => a.y0 - b.y0)
  const fits =
    order.every(({ y1 }, i) => i === order.length - 1 || y1 + 0.03 * W <= order[i + 1].y0) &&
    (!order.length || (order[0].y0 >= 0.02 * H && order[order.length - 1].y1 <= 0.985 * H))

  const placed = [...free, ...order.flatMap(group => group.items)]
  const inOrder = design.blocks.flatMap(block => placed.filter(each => each.block === block))
  return { fits, layout: Object.assign(inOrder, { groups, k }) }
}

/** Where every block with words goes on a canvas of W × H; all type is set smaller until no two groups meet. */
export function layout(
  ctx: CanvasRenderingContext2D,
  cover: Cover,
  design: ClassicDesign,
  W: number,
  H: number,
): Layout {
  let squeeze = 1
  for (let left = 6; ; left--) {
    const { fits, layout } = pass(ctx, cover, design, W, H, squeeze)
    if (fits || !left) return layout
    squeeze *= 0.88
  }
}

/** Takes a group apart: each block stays where `placed` has it, and shading takes the place of a panel. */
export function freeGroup(design: ClassicDesign, placed: readonly PlacedBox[], name: GroupName, _W: number, H: number) {
  const at = new Map(placed.map(({ block, cy }) => [block.id, cy / H]))
  for (const block of design.blocks) {
    if (block.group !== name) continue
    const y = at.get(block.id)
    if (y !== undefined) {
      block.group = ''
      block.y = y
    }
    // Without words on both sides it was not drawn. Left alone in its group it would be.
    else if (block.role === 'rule') block.hidden = true
  }
  const group = design.groups[name]
  if (!group?.panel) return
  delete group.panel
  const [place, least] =
    group.y < 0.34 ? (['top', 0.7] as const) : group.y > 0.66 ? (['bottom', 0.7] as const) : (['all', 0.4] as const)
  design.scrim[place] = Math.max(design.scrim[place], least)
}
