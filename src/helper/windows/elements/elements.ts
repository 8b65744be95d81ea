/*
 * Turns what an `ElementSource` reads into rows for a dump, and into `FoundElement`s for lookups
 * and actions. A dump picks its windows, reads them one after another within one shared time
 * budget, and derives the rows and all counts from those readings. A lookup at a point first finds
 * the window there and falls back to that window when no element is found. An action hands the
 * source a callback that chooses and checks the element before anything is done to it. Nothing is
 * kept here between calls.
 */
import type { Point } from '../../../shared/desktop/frame.ts'
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import type { DumpRequest, ElementActions, Elements, FoundElement } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import { meantFor } from '../../program/meant-element.ts'
import type { OpenWindow, OpenWindows } from '../desktop/open-windows.ts'
import type { ElementSource, SeenElement } from './element.ts'

const DEFAULT_BUDGET_MS = 2000
const DIALOG_CLASS = '#32770'

interface ElementsDeps {
  source: ElementSource
  windows: Pick<OpenWindows, 'list' | 'front' | 'classOf' | 'titleOf' | 'pidOf' | 'isHung'>
  /** The top window at the point; 0 outside of every window. */
  windowAt(point: Point): number
}

const rowOf = (element: SeenElement, window: OpenWindow, win: number): HelperElement => ({
  ...element.kind,
  label: element.label,
  ...(element.value === undefined ? {} : { value: element.value }),
  ...element.facts,
  ...(element.focused && { focused: true }),
  enabled: element.enabled,
  win,
  ...element.frame,
  target: { source: 'ax', id: element.id, pid: element.pid, windowId: window.id },
})

/** The elements of other programs' windows. */
export function createElements({ source, windows, windowAt }: ElementsDeps): {
  elements: Elements
  elementActions: ElementActions
} {
  /** The window in front, or a process's own front window, below its open menus and lists. */
  function aimedAt({ pid, window }: DumpRequest): OpenWindow[] {
    const all = windows.list().filter(({ minimized }) => !minimized)
    const front = windows.front()
    // A given window wins over a given process, and without either it is the front window. A 0
    // counts as not given. For a process only an ordinary window can be the main one, so that its
    // open menu isn't taken for it.
    const isMain = (each: OpenWindow) =>
      window ? each.id === window : pid ? each.pid === pid && each.ordinary : each.id === front
    const main = all.find(isMain)
    if (!main) return []
    // What comes before the main window in the list lies above it. For a list of a menu of process
    // 9, a window of process 5 and the main window of process 9, this gives the main window and
    // then the menu.
    return [main, ...all.slice(0, all.indexOf(main)).filter((above) => above.pid === main.pid)]
  }

  const foundIn = (element: SeenElement, window: number): FoundElement => {
    const { id, kind, label, value, frame, pid, enabled, editable, secure } = element
    return {
      id,
      ...kind,
      label,
      ...(value === undefined ? {} : { value }),
      frame,
      pid,
      ...(window ? { window } : {}),
      enabled,
      editable,
      secure,
      inDialog: windows.classOf(window) === DIALOG_CLASS,
    }
  }

  return {
    elements: {
      async dump(asked) {
        const started = performance.now()
        const [main, ...above] = aimedAt(asked)
        if (!main) throw new Refusal('no-window')
        const targets = asked.focusedWindow ? [main] : [main, ...above]
        const budgetMs = asked.budgetMs ?? DEFAULT_BUDGET_MS
        const readings = []
        for (const window of targets) {
          // The windows share the budget: when the first takes 1500 of 2000 ms, the second gets
          // 500. Once it is used up, each window left is still asked, with 1 ms, so that it
          // appears in the reply.
          const leftMs = Math.max(1, budgetMs - (performance.now() - started))
          readings.push({ window, ...(await source.readWindow(window.id, leftMs)) })
        }
        const partial = readings.some((reading) => reading.partial)
        const isWanted = ({ visible }: SeenElement) => visible || asked.scrolled === true
        // The `win` of a row is an index into `windows` below, so both must keep the order of
        // `readings`. With 10 elements read and 3 of them out of view, `visited` is 10,
        // `offscreen` is 3 and there are 7 rows, unless `scrolled` asks for all 10.
        return {
          elements: readings.flatMap(({ window, elements }, win) =>
            elements.filter(isWanted).map((element) => rowOf(element, window, win)),
          ),
          partial,
          ms: Math.round(performance.now() - started),
          visited: readings.reduce((sum, { elements }) => sum + elements.length, 0),
          incomplete: partial ? ['time'] : [],
          omitted: {
            offscreen: readings.flatMap(({ elements }) => elements.filter((each) => !isWanted(each))).length,
          },
          windows: readings.map(({ window, elements, partial }) => ({
            role: 'AXWindow',
            id: window.id,
            pid: window.pid,
            rows: elements.filter(isWanted).length,
            status: windows.isHung(window.id) ? 'hung' : 'ok',
            partial,
            owned: true,
            ...(window.className === DIALOG_CLASS && { modal: true }),
          })),
        }
      },
      async focused() {
        const element = await source.focused()
        return element && foundIn(element, windows.front())
      },
      async around(point) {
        const window = windowAt(point)
        if (!window) return []
        // A hung window isn't asked for its elements, which would only use up the waiting time;
        // the window itself is the answer then.
        const around = windows.isHung(window) ? [] : await source.around(point)
        if (around.length > 0) return around.map((each) => foundIn(each, window))
        // Undefined when the window isn't in the list; the reply then has no `frame`.
        const bounds = windows.list().find(({ id }) => id === window)?.bounds
        const found: FoundElement = {
          id: String(window),
          tag: 'window',
          role: 'AXWindow',
          label: windows.titleOf(window),
          ...(bounds && { frame: bounds }),
          pid: windows.pidOf(window),
          window,
          enabled: true,
          editable: false,
          secure: false,
        }
        return [found]
      },
    },
    elementActions: {
      async act(at, action, choose = meantFor(action.kind)) {
        const window = windowAt(at)
        // The checks run inside the callback because the source acts right after it returns; a
        // refusal thrown here stops the action.
        const element = await source.act(at, action, (around) => {
          const all = around.map((each) => foundIn(each, window))
          // `choose` sees the converted elements, and the place of its choice leads back to the
          // source's own. It has to return one of the very objects that it was given, as `indexOf`
          // compares by identity.
          const seen = around[all.indexOf(choose(all))]!
          if (!seen.enabled) throw new Refusal('disabled')
          if (action.kind === 'set-value' && seen.secure) throw new Refusal('secure-field')
          if (action.kind === 'set-value' && !seen.editable) throw new Refusal('not-settable')
          return seen
        })
        return foundIn(element, window)
      },
    },
  }
}
