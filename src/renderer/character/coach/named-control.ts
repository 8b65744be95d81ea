import type { Frame } from '../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import {
  type HighlightQuery,
  isMenuChromeTag,
  resolveElementByText,
} from '../../../shared/overlay/highlight/find-by-text.ts'
import { visibleBounds } from '../../../shared/overlay/highlight/rects.ts'

/** The box around the window's elements, which stands in for the window itself. */
export function windowRectOf(elements: readonly GuideElement[]): Frame | undefined {
  const boxes = elements.flatMap((element) =>
    isMenuChromeTag(element.tag) ? [] : (visibleBounds(element) ?? []),
  )
  if (boxes.length === 0) return undefined
  const [x, y] = [Math.min(...boxes.map((box) => box.x)), Math.min(...boxes.map((box) => box.y))]
  return {
    x,
    y,
    w: Math.max(...boxes.map((box) => box.x + box.w)) - x,
    h: Math.max(...boxes.map((box) => box.y + box.h)) - y,
  }
}

/** The search inside the window tells namesakes apart by their area, but skips a control that fills most of it. */
export function namedControl(
  name: HighlightQuery,
  elements: readonly GuideElement[],
): GuideElement | undefined {
  const best = resolveElementByText(name, elements)?.element
  const inWindow = resolveElementByText(name, elements, windowRectOf(elements))?.element
  return !best || best.label === inWindow?.label ? inWindow : best
}
