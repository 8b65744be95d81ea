import { centreOf, type Frame } from '../../../shared/desktop/frame.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { type Commands, numbersOf, pointOf, Refusal, readOptions } from '../../program/commands/command.ts'
import type { Ref } from '../system/functions.ts'
import { createFinder, type FindDeps } from './find-element.ts'
import { readWindow } from './read-window.ts'

/** How far one turn of the wheel scrolls, in points. */
const NOTCH = 100
const MAX_PARENTS = 40
const READ_MS = 1500

const WAYS = {
  up: { axis: 'v', sign: -1 },
  down: { axis: 'v', sign: 1 },
  left: { axis: 'h', sign: -1 },
  right: { axis: 'h', sign: 1 },
} as const
const BARS = { v: 'AXVerticalScrollBar', h: 'AXHorizontalScrollBar' } as const

const isWay = (word: string): word is keyof typeof WAYS => Object.hasOwn(WAYS, word)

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

  return {
    pidscroll: ({ args }) =>
      objects.release(() => {
        const { options, rest } = readOptions(args)
        const [amount] = numbersOf([options.amount ?? '1']) as [number]
        const { dir = '' } = options
        if (!isWay(dir)) throw new Refusal('bad-direction')
        if (options.mods) throw new Refusal('pid-scroll-unsupported')
        const { axis, sign } = WAYS[dir]
        const { view, bar } = barAround(refAt(pointOf(rest)), BARS[axis])
        /** From 0 to 1. */
        const place = () => objects.numberOf(read(bar, 'AXValue'))
        const [before, hidden] = [place(), hiddenLength(view, axis === 'v' ? 'h' : 'w')]
        if (before === undefined || hidden <= 0) throw new Refusal('pid-scroll-unsupported')
        set(bar, 'AXValue', objects.number(clamp(before + (sign * amount * NOTCH) / hidden, 0, 1)))
        const after = place() ?? before
        return {
          ok: true,
          method: 'ax-scroll',
          pid: attributes.pidOf(view),
          changed: after !== before,
          verifiable: true,
          atEdge: sign < 0 ? after <= 0 : after >= 1,
          cursorMoved: false,
          scroll: { axis, before, after },
        }
      }),

    scrollto: ({ args }) =>
      objects.release(() => {
        const [pid] = numbersOf(args.slice(0, 1)) as [number]
        const wanted = args.at(-1)?.trim().toLowerCase()
        if (args.length < 2 || !wanted) throw new Refusal('usage')
        const window = objects.elementOf(read(app(pid), 'AXFocusedWindow'))
        if (!window) throw new Refusal('no-window')
        const deadline = performance.now() + READ_MS
        const { elements } = readWindow(window, readElement, { deadline, scrolled: true })
        const named = (test: (label: string) => boolean) =>
          elements.find(({ element: { label } }) => test(label.trim().toLowerCase()))?.element
        const exact = named((label) => label === wanted)
        const found = exact ?? named((label) => label.includes(wanted))
        if (!found) throw new Refusal('text-not-found')
        perform(found.ref, 'AXScrollToVisible')
        return {
          ok: true,
          method: 'ax-scroll-to-visible',
          changed: hasMoved(found.frame, readElement(found.ref).frame),
          exact: exact !== undefined,
        }
      }),
  }
}

function hasMoved(before: Frame | undefined, after: Frame | undefined): boolean {
  if (!before || !after) return false
  const [from, to] = [centreOf(before), centreOf(after)]
  return from.x !== to.x || from.y !== to.y
}
