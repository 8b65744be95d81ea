/*
 * Finds the frames of elements, windows and texts on the screen. `bounds_hold` comes first: it
 * matches a rectangle to a visible row and returns ids, which the caller passes back to
 * `bounds_element` and `bounds_window`. Those look the ids up anew at each call, as nothing is
 * stored here in between. `bounds_text` needs no held element and searches the visible rows of an
 * app.
 */
import { type Command, Refusal, requestOf } from '../../../../src/helper/program/commands/command.ts'
import type { Frame } from '../../../../src/shared/desktop/frame.ts'
import { grown, liesInside } from '../../../../src/shared/desktop/frame.ts'
import type { ScreenElement } from '../accessibility.ts'
import type { MacForHelper } from '../deps.ts'
import { callOn } from '../nodes.ts'
import { isRow, kindOf } from '../rows.ts'
import { flat, isOnScreen, type Sight } from '../sight.ts'

/** How far an element's edges may be from the rectangle that names it. */
const EDGE_SLACK = 6
/**
 * Limits the search for a part of a name. A match of the whole name may have any role.
 */
const TEXT_ROLES = ['text', 'heading', 'gridcell', 'cell']

/** An element that `watchbounds` holds. */
export interface HeldElement {
  element: Pick<ScreenElement, 'id' | 'session' | 'node'>
  windowId: number
}

export interface ElementSighting {
  /** Null while it is out of view. */
  bbox: Frame | null
  window: Frame
}

/** Returns the places of a text within the element, relative to the element or to its own text. */
const rangesOf = `function (text, isOwnText) {
  const walker = document.createTreeWalker(this, NodeFilter.SHOW_TEXT)
  const range = new Range()
  const places = []
  for (let node; (node = walker.nextNode()); ) {
    const content = node.data.toLowerCase()
    for (let at = content.indexOf(text); at >= 0; at = content.indexOf(text, at + text.length)) {
      range.selectNode(node)
      const from = (isOwnText ? range : this).getBoundingClientRect()
      range.setStart(node, at)
      range.setEnd(node, at + text.length)
      const { x, y, width, height } = range.getBoundingClientRect()
      places.push({ x: x - from.x, y: y - from.y, width, height })
    }
  }
  return places
}`

/** The reads behind the helper's `watchbounds` and `textbounds`. */
export function createOutlineCommands(mac: MacForHelper, sight: Sight): Record<string, Command> {
  // Keeps each element together with its window, because `bounds_hold` must return the window's id
  // as well.
  async function visibleRows(pid: number) {
    const windows = (await sight.read()).filter((window) => isOnScreen(window) && window.app.pid === pid)
    return windows.flatMap((window) =>
      window.elements
        .filter((element) => element.visible && isRow(element))
        .map((element) => ({ element, window })),
    )
  }

  return {
    async bounds_hold({ input }): Promise<HeldElement> {
      const {
        pid,
        rect,
        label = '',
        tag,
      } = requestOf<{ pid: number; rect: Frame; label?: string; tag?: string }>(input)
      // Each frame must lie inside the other one grown by the slack, so a small element within a
      // large rectangle doesn't match. For a rectangle from x 100 to 200, an element from 95 to
      // 204 fits, but one from 80 to 200 doesn't, since it starts left of 94. An empty label fits
      // any name, and the first fitting row wins.
      const found = (await visibleRows(pid)).find(({ element }) => {
        const bbox = flat(element.bounds)
        const isThere = liesInside(bbox, grown(rect, EDGE_SLACK)) && liesInside(rect, grown(bbox, EDGE_SLACK))
        return isThere && element.name.startsWith(label) && (!tag || tag === kindOf(element).tag)
      })
      if (!found) throw new Refusal('nothing-there')
      const { id, session, node } = found.element
      return { element: { id, session, node }, windowId: found.window.id }
    },

    async bounds_element({ input }): Promise<ElementSighting> {
      const held = requestOf<HeldElement>(input)
      const window = (await sight.read()).find(({ id }) => id === held.windowId)
      const element = window?.elements.find(({ id }) => id === held.element.id)
      // A missing element is stale only while its window is on the screen. In a window that is off
      // the screen it counts as out of view, and the reply has a null `bbox`. A missing window is
      // always stale.
      if (!window || (!element && isOnScreen(window))) throw new Refusal('stale-target')
      return {
        bbox: element?.visible && isOnScreen(window) ? flat(element.bounds) : null,
        window: flat(window.bounds),
      }
    },

    /** Much cheaper than a read of the elements. */
    async bounds_window({ input }): Promise<Frame> {
      const { windowId } = requestOf<HeldElement>(input)
      const window = (await sight.windows()).find(({ id }) => id === windowId)
      if (!window) throw new Refusal('stale-target')
      return flat(window.bounds)
    },

    async bounds_text({ input }) {
      const { pid, text } = requestOf<{ pid: number; text: string }>(input)
      const wanted = text.toLowerCase()
      const rows = (await visibleRows(pid)).map(({ element }) => element)
      // Rows whose whole name is the text win. The page is asked for ranges only if there are
      // none.
      const whole = rows.filter(({ name }) => name.trim().toLowerCase() === wanted)
      if (whole.length > 0)
        return whole.map(({ bounds }) => ({ bbox: flat(bounds), provenance: 'ax-static' }))
      const within = rows.filter(
        ({ role, name }) => TEXT_ROLES.includes(role) && name.toLowerCase().includes(wanted),
      )
      const places = within.map(async (element) => {
        // The search goes through one text node at a time, so a text split over two nodes isn't
        // found. It resumes behind each match, so "aa" is found twice in "aaaa". The last argument
        // makes the places relative to the text node instead of the element's box.
        const ranges = await callOn<ScreenElement['bounds'][]>(
          mac.devtools,
          element,
          rangesOf,
          wanted,
          element.role === 'text',
        )
        // Moves the places from the element to the screen: a range at x 40 in an element at x 300
        // ends up at x 340.
        const { x, y } = element.bounds
        return ranges.map((range) => ({
          bbox: flat({ ...range, x: x + range.x, y: y + range.y }),
          provenance: 'ax-range',
        }))
      })
      return (await Promise.all(places)).flat()
    },
  }
}
