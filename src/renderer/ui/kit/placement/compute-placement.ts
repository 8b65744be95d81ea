export type Side = 'top' | 'right' | 'bottom' | 'left'
export type Align = 'start' | 'center' | 'end'

export interface PlacementOptions {
  /** The side of the anchor that the popup prefers. */
  side: Side
  align: Align
  /** The gap between the anchor and the popup. */
  sideOffset: number
  /** A shift along the side, away from the aligned edge. */
  alignOffset: number
  /** The distance that is kept from the edges of the visible area. */
  collisionPadding: number
  /** How close the arrow may come to the popup's corners. */
  arrowPadding: number
  /** Lays the popup over its anchor, above or below it: centred, or with the edges in line. */
  over?: 'center' | 'edge' | undefined
  rtl: boolean
}

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export type Size = Pick<Box, 'width' | 'height'>

export interface Placement {
  x: number
  y: number
  side: Side
  /** The room that the popup has on its side. */
  available: Size
}

export const OPPOSITE: Record<Side, Side> = { top: 'bottom', right: 'left', bottom: 'top', left: 'right' }

/** An empty range gives its low end. */
const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

export const isVertical = (side: Side) => side === 'top' || side === 'bottom'

export const physicalAlign = (side: Side, align: Align, rtl: boolean): Align => {
  if (!rtl || !isVertical(side) || align === 'center') return align
  return align === 'start' ? 'end' : 'start'
}

function place(anchor: Box, size: Size, side: Side, options: PlacementOptions): { x: number; y: number } {
  const { sideOffset, alignOffset, rtl } = options
  const align = physicalAlign(side, options.align, rtl)
  const along = (start: number, length: number, own: number) =>
    ({
      start: start + alignOffset,
      center: start + (length - own) / 2 + alignOffset,
      end: start + length - own - alignOffset,
    })[align]
  const x = along(anchor.x, anchor.width, size.width)
  const y = along(anchor.y, anchor.height, size.height)
  return {
    top: { x, y: anchor.y - size.height - sideOffset },
    bottom: { x, y: anchor.y + anchor.height + sideOffset },
    left: { x: anchor.x - size.width - sideOffset, y },
    right: { x: anchor.x + anchor.width + sideOffset, y },
  }[side]
}

/** How far a popup reaches over the padded edge that it grows towards. */
function overflow(side: Side, { x, y }: { x: number; y: number }, size: Size, visible: Box, padding: number) {
  return {
    top: visible.y + padding - y,
    bottom: y + size.height - (visible.y + visible.height - padding),
    left: visible.x + padding - x,
    right: x + size.width - (visible.x + visible.width - padding),
  }[side]
}

/** The room that a popup has on a side of its anchor. */
export function available(
  side: Side,
  anchor: Box,
  visible: Box,
  { sideOffset, collisionPadding }: PlacementOptions,
): Size {
  const width = {
    left: anchor.x - sideOffset - collisionPadding - visible.x,
    right: visible.x + visible.width - collisionPadding - (anchor.x + anchor.width + sideOffset),
  }
  const height = {
    top: anchor.y - sideOffset - collisionPadding - visible.y,
    bottom: visible.y + visible.height - collisionPadding - (anchor.y + anchor.height + sideOffset),
  }
  const whole = { width: visible.width - 2 * collisionPadding, height: visible.height - 2 * collisionPadding }
  const room = {
    ...whole,
    ...(isVertical(side) ? { height: height[side as 'top'] } : { width: width[side as 'left'] }),
  }
  return { width: Math.max(0, room.width), height: Math.max(0, room.height) }
}

/** Where a popup stands that lies over its anchor. It may fill the whole height of the page. */
function placeOver(
  anchor: Box,
  size: Size,
  visible: Box,
  options: PlacementOptions,
  over: 'center' | 'edge',
): Placement {
  const padding = options.collisionPadding
  const below = anchor.y
  const above = anchor.y + anchor.height - size.height
  const lowest = visible.y + visible.height - padding - size.height
  const side = over === 'edge' && below > lowest && above >= visible.y + padding ? 'top' : 'bottom'
  const y = over === 'center' ? (below + above) / 2 : side === 'top' ? above : below
  const { x } = place(anchor, size, 'bottom', options)
  const farthest = visible.x + visible.width - padding - size.width
  return {
    x: clamp(x, visible.x + padding, farthest),
    y: clamp(y, visible.y + padding, lowest),
    side,
    available: {
      width: Math.max(0, visible.width - 2 * padding),
      height: Math.max(0, visible.height - 2 * padding),
    },
  }
}

/** Where a popup stands beside its anchor. It flips to the other side only when it fits better there. */
export function computePlacement(
  anchor: Box,
  size: Size,
  visible: Box,
  options: PlacementOptions,
): Placement {
  if (options.over) return placeOver(anchor, size, visible, options, options.over)
  const padding = options.collisionPadding
  const candidates = [options.side, OPPOSITE[options.side]].map((side) => {
    const point = place(anchor, size, side, options)
    return { side, point, over: overflow(side, point, size, visible, padding) }
  })
  const [preferred, other] = candidates as [(typeof candidates)[0], (typeof candidates)[0]]
  const { side, point, over } = preferred.over > 0 && other.over < preferred.over ? other : preferred
  const room = available(side, anchor, visible, options)
  const vertical = isVertical(side)
  const [main, cross] = vertical ? (['y', 'x'] as const) : (['x', 'y'] as const)
  const [mainSize, crossSize] = vertical ? (['height', 'width'] as const) : (['width', 'height'] as const)
  const intoView = (value: number, axis: 'x' | 'y', length: 'width' | 'height') =>
    clamp(value, visible[axis] + padding, visible[axis] + visible[length] - size[length] - padding)

  const placed = { ...point }
  if (over > 0 && size[mainSize] > 0 && anchor[mainSize] >= size[mainSize]) {
    // Neither side has room, so the popup lies over its large anchor.
    const inView = intoView(point[main], main, mainSize)
    placed[main] = clamp(inView, anchor[main], anchor[main] + anchor[mainSize] - size[mainSize])
    room[mainSize] = Math.max(0, visible[mainSize] - 2 * padding)
  }
  const inView = intoView(point[cross], cross, crossSize)
  // It may leave the visible area, but it never comes loose from its anchor.
  if (inView !== point[cross])
    placed[cross] = clamp(inView, anchor[cross] - size[crossSize], anchor[cross] + anchor[crossSize])
  return { ...placed, side, available: room }
}

/** How far along the popup's edge its arrow stands, and whether it can't reach the middle of the anchor there. */
export function computeArrow(
  anchor: Box,
  popup: Box,
  arrow: Size,
  side: Side,
  padding: number,
): { offset: number; clamped: boolean } {
  const [axis, length] = isVertical(side) ? (['x', 'width'] as const) : (['y', 'height'] as const)
  const ideal = anchor[axis] + anchor[length] / 2 - popup[axis] - arrow[length] / 2
  const offset = clamp(ideal, padding, popup[length] - arrow[length] - padding)
  return { offset: Math.round(offset), clamped: Math.abs(offset - ideal) > 0.5 }
}

/** The point of the popup that its animations grow from, relative to its corner. */
export function transformOrigin(
  anchor: Box,
  popup: Box,
  side: Side,
  options: PlacementOptions,
): [number, number] {
  const align = physicalAlign(side, options.align, options.rtl)
  const along = (start: number, length: number) =>
    start + { start: 0, center: length / 2, end: length }[align]
  const x = along(anchor.x, anchor.width) - popup.x
  const y = along(anchor.y, anchor.height) - popup.y
  const origins: Record<Side, [number, number]> = {
    top: [x, popup.height],
    bottom: [x, 0],
    left: [popup.width, y],
    right: [0, y],
  }
  return origins[side]
}
