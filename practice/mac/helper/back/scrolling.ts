import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import type { ScrollView } from '../../../../src/helper/program/commands/quiet-scroll.ts'
import type { DevTools } from '../../chromium/devtools.ts'
import { callOn } from '../nodes.ts'
import type { Sight } from '../sight.ts'
import { elementAt } from './elements.ts'

/** Scrolls the element's scroll container. Returns its position before and after, and the last one. */
const scrollAround = `function (x, y) {
  let box = this
  const scrolls = () => {
    const { overflowX, overflowY } = getComputedStyle(box)
    return /auto|scroll/.test(y ? overflowY : overflowX) &&
      (y ? box.scrollHeight > box.clientHeight : box.scrollWidth > box.clientWidth)
  }
  while (box.parentElement && !scrolls()) box = box.parentElement
  if (!box.parentElement) box = document.scrollingElement
  const place = () => (y ? box.scrollTop : box.scrollLeft)
  const before = place()
  box.scrollBy({ left: x, top: y, behavior: 'instant' })
  const end = y ? box.scrollHeight - box.clientHeight : box.scrollWidth - box.clientWidth
  return { before, after: place(), end }
}`

/** Scrolls what lies at a point, as the scroll bars of a real Mac do. */
export const createScrollView =
  (devtools: DevTools, sight: Sight): ScrollView =>
  async (at, axis, by) => {
    const { window, element } = elementAt(await sight.read(), at)
    if (!window || !element) throw new Refusal('pid-scroll-unsupported')
    const way = axis === 'v' ? [0, by] : [by, 0]
    const moved = await callOn<{ before: number; after: number; end: number }>(
      devtools,
      element,
      scrollAround,
      ...way,
    )
    if (moved.end <= 0) throw new Refusal('pid-scroll-unsupported')
    // A page's last position may be a fraction of a pixel before its end.
    const placeOf = (offset: number) => (offset >= moved.end - 1 ? 1 : offset / moved.end)
    return { pid: window.app.pid, before: placeOf(moved.before), after: placeOf(moved.after) }
  }
