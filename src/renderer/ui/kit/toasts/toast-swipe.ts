import type { Direction } from '../controls/swipe.ts'

/** The directions in which a toast leaves towards its edge of the page. */
export function swipeDirections(side: string, align: string, isRtl: boolean): Direction[] {
  const vertical = side === 'top' ? 'up' : 'down'
  if (align !== 'start' && align !== 'end') return [vertical]
  return [vertical, (align === 'end') === isRtl ? 'left' : 'right']
}

const userSelectOf = (el: Element | null): string => {
  const value = el ? getComputedStyle(el).userSelect : 'auto'
  return value === 'auto' && el ? userSelectOf(el.parentElement) : value
}

/** Whether a press landed on text that the user can select. */
export function pressedText({ clientX: x, clientY: y }: PointerEvent): boolean {
  const text = document.caretPositionFromPoint(x, y)?.offsetNode
  if (!(text instanceof Text) || userSelectOf(text.parentElement) === 'none') return false
  const range = document.createRange()
  range.selectNodeContents(text)
  return [...range.getClientRects()].some(
    ({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom,
  )
}
