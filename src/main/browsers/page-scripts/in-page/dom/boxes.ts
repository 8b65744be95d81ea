import type { Frame } from '../../../../../shared/desktop/frame.ts'
import { containsDeep, elementAt } from './tree.ts'

const MIN_SIDE_PX = 2

/** The part of the element inside the viewport; of a link that wraps, its first line there. */
export function visibleBox(element: Element): Frame | undefined {
  for (const { left, top, right, bottom } of element.getClientRects()) {
    const [x, y] = [Math.max(left, 0), Math.max(top, 0)]
    const [w, h] = [Math.min(right, innerWidth) - x, Math.min(bottom, innerHeight) - y]
    if (w >= MIN_SIDE_PX && h >= MIN_SIDE_PX) return { x, y, w, h }
  }
  return undefined
}

/** Whether a person's click in the middle of the box would reach the element. */
function isReachable(element: Element, { x, y, w, h }: Frame): boolean {
  const hit = elementAt(x + w / 2, y + h / 2)
  const labels = [...((element as HTMLInputElement).labels ?? [])]
  return [element, ...labels].some((each) => containsDeep(each, hit))
}

/** The part of a label's first line that holds its drawn box. The text behind it may hold links. */
function startOf(label: Element): Frame | undefined {
  const line = visibleBox(label)
  if (!line) return undefined
  const w = Math.min(line.w, line.h)
  return { ...line, x: getComputedStyle(label).direction === 'rtl' ? line.x + line.w - w : line.x, w }
}

/** Where a person's click reaches the element; undefined when it cannot. */
export function clickBox(element: Element): Frame | undefined {
  const box = visibleBox(element)
  if (box && isReachable(element, box)) return box
  // Many pages hide these inputs and draw their own in the label.
  if (!element.matches('[type=checkbox], [type=radio], [type=file]')) return undefined
  return [...((element as HTMLInputElement).labels ?? [])]
    .map(startOf)
    .find((start) => start && isReachable(element, start))
}

export const isRendered = (element: Element): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible'
