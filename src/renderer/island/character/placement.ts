import { clamp } from '../../../shared/util/clamp.ts'
import { ARTBOARD, HEAD } from '../../shared/character/messages.ts'

/** The head's left and top edge and its width. Every `x` is measured from the page's centre line. */
export interface HeadBox {
  x: number
  y: number
  size: number
}

export interface PillBox {
  x: number
  y: number
  w: number
  h: number
  /** The rendered size over the layout size: not 1 while an animation scales the pill. */
  sx: number
  sy: number
}

export interface Measurement {
  box: HeadBox
  pill: PillBox
}

/** The frame's edge before the layer's transform. A 22 px slot needs almost no scaling, so it stays sharp. */
export const FRAME_EDGE = 36
/** The side bars may reach this far beyond the slot on each side. */
const SLOT_OVERHANG = 2
/** The head sits a little low, which leaves room for the antenna. */
const ANTENNA_SHARE = 0.06

const headHeight = (size: number) => (size * HEAD.h) / HEAD.w
const near = (a: number, b: number, within = 0.5) => Math.abs(a - b) < within

export const sameBox = (a: HeadBox, b: HeadBox) => near(a.x, b.x) && near(a.y, b.y) && near(a.size, b.size)

export const exactBox = (a: HeadBox, b: HeadBox | null) => a.x === b?.x && a.y === b.y && a.size === b.size

export function samePlacement(a: Measurement | null, b: Measurement | null): boolean {
  if (!a || !b) return a === b
  return (
    sameBox(a.box, b.box) &&
    (['x', 'y', 'w', 'h'] as const).every((side) => near(a.pill[side], b.pill[side])) &&
    (['sx', 'sy'] as const).every((scale) => near(a.pill[scale], b.pill[scale], 0.001))
  )
}

export function lerpBox(from: HeadBox, to: HeadBox, share: number): HeadBox {
  const between = (key: keyof HeadBox) => from[key] + (to[key] - from[key]) * share
  return { x: between('x'), y: between('y'), size: between('size') }
}

export function clampToPill({ x, y, size }: HeadBox, pill: PillBox): HeadBox {
  return {
    x: clamp(x, pill.x, pill.x + pill.w - size),
    y: clamp(y, pill.y, pill.y + pill.h - headHeight(size)),
    size,
  }
}

/** Returns the rectangle that the whole drawing must cover for its head to fill the box. */
function viewRectForHead({ x, y, size }: HeadBox) {
  const scale = size / HEAD.w
  return {
    left: x + size / 2 - HEAD.cx * scale,
    top: y + headHeight(size) / 2 - HEAD.cy * scale,
    w: ARTBOARD.w * scale,
    h: ARTBOARD.h * scale,
  }
}

/** The layer is a child of the pill, so the pill's own scale is taken out. */
export function layerTransform({ box: slotBox, pill }: Measurement, flightBox: HeadBox): string {
  const sx = pill.sx || 1
  const sy = pill.sy || 1
  const scaling = !near(sx, 1, 0.02) || !near(sy, 1, 0.02)
  const box = scaling ? slotBox : flightBox
  const size = box.size / sx
  const centerY = (box.y + headHeight(box.size) / 2 - pill.y) / sy
  const { left, top, w } = viewRectForHead({
    x: (box.x - pill.x) / sx,
    y: centerY - headHeight(size) / 2,
    size,
  })
  return `translate(${left}px, ${top}px) scale(${w / FRAME_EDGE})`
}

/** Returns the first slot with a face of its own, else the first slot. Slots without width don't count. */
export function findJarnSlot(pill: Element): HTMLElement | undefined {
  const slots = [
    ...pill.querySelectorAll<HTMLElement>('.notch-view:not(.notch-view-exit) [data-notch-jarn-slot]'),
  ].filter((slot) => slot.getBoundingClientRect().width > 0)
  return slots.find((slot) => slot.hasAttribute('data-jarn-priority')) ?? slots[0]
}

export function measureSlot(pill: HTMLElement, slot: Element): Measurement {
  const center = innerWidth / 2
  const at = slot.getBoundingClientRect()
  const { x, y, width, height } = pill.getBoundingClientRect()
  const size = at.width + 2 * SLOT_OVERHANG
  return {
    box: {
      x: at.x - SLOT_OVERHANG - center,
      y: at.y + (at.height - headHeight(size)) / 2 + size * ANTENNA_SHARE,
      size,
    },
    pill: {
      x: x - center,
      y,
      w: width,
      h: height,
      sx: pill.offsetWidth ? width / pill.offsetWidth : 1,
      sy: pill.offsetHeight ? height / pill.offsetHeight : 1,
    },
  }
}
