import { centreOf, type Frame } from '../../../shared/desktop/frame.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { type Commands, Refusal } from '../../program/commands/command.ts'
import { createQuietScroll, type ScrollView } from '../../program/commands/quiet-scroll.ts'
import { findText, wantedTextOf } from '../../program/find-text.ts'
import type { Ref } from '../system/functions.ts'
import { createFinder, type FindDeps } from './find-element.ts'
import { readWindow } from './read-window.ts'

const MAX_PARENTS = 40
const READ_MS = 1500

const BARS = { v: 'AXVerticalScrollBar', h: 'AXHorizontalScrollBar' } as const

/** The commands that scroll without the user's pointer. */
export function createScrollCommands(deps: FindDeps): Commands {
  const { objects, attributes, readElement } = deps
  const { read, set, perform, app } = attributes
  const { refAt } = createFinder(deps)

  /** Finds the innermost view around the element that has such a scroll bar. */
  function barAround(element: Ref | undefined, name: string): { view: Ref; bar: Ref } {
    let view = element
    for (let parents = 0; view && parents < MAX_PARENTS; parents++) {
      const bar = objects.elementOf(read(view, name))
      if (bar) return { view, bar }
      view = objects.elementOf(read(view, 'AXParent'))
    }
    throw new Refusal('pid-scroll-unsupported')
  }

  /** How much of the view's content doesn't fit into it, in points. */
  function hiddenLength(view: Ref, side: 'w' | 'h'): number {
    const { frame, children } = readElement(view)
    const contents = children.map(readElement).filter(({ role }) => role !== 'AXScrollBar')
    return Math.max(0, ...contents.map((each) => each.frame?.[side] ?? 0)) - (frame?.[side] ?? 0)
  }

  const scrollView: ScrollView = async (at, axis, by) =>
    objects.release(() => {
      const { view, bar } = barAround(refAt(at), BARS[axis])
      const place = () => objects.numberOf(read(bar, 'AXValue'))
      const [before, hidden] = [place(), hiddenLength(view, axis === 'v' ? 'h' : 'w')]
      if (before === undefined || hidden <= 0) throw new Refusal('pid-scroll-unsupported')
      set(bar, 'AXValue', objects.number(clamp(before + by / hidden, 0, 1)))
      return { pid: attributes.pidOf(view), before, after: place() ?? before }
    })

  return {
    pidscroll: createQuietScroll(scrollView),

    scrollto: ({ args }) =>
      objects.release(() => {
        const wanted = wantedTextOf(args)
        const window = objects.elementOf(read(app(wanted.pid), 'AXFocusedWindow'))
        if (!window) throw new Refusal('no-window')
        const deadline = performance.now() + READ_MS
        const { elements } = readWindow(window, readElement, { deadline, scrolled: true })
        const named = elements.map(({ element, document }) => ({ ...element, document }))
        const { found, exact = false } = findText(named, wanted) ?? {}
        if (!found) throw new Refusal('text-not-found')
        perform(found.ref, 'AXScrollToVisible')
        return {
          ok: true,
          method: 'ax-scroll-to-visible',
          changed: hasMoved(found.frame, readElement(found.ref).frame),
          exact,
        }
      }),
  }
}

function hasMoved(before: Frame | undefined, after: Frame | undefined): boolean {
  if (!before || !after) return false
  const [from, to] = [centreOf(before), centreOf(after)]
  return from.x !== to.x || from.y !== to.y
}
