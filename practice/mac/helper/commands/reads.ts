/*
 * Answers what is on the screen: which elements there are, which one has the focus, what lies at a
 * point and what a terminal shows. Each command takes a fresh read and keeps nothing for the next.
 * The search functions take the first window that fits, so the order in which the windows are
 * given decides the result. `elementAt` and `focusedElement` also serve commands that click or
 * type.
 */
import type { ScreenElement } from '../accessibility.ts'
import { hitOf, isRow, kindOf, roleOf, rowOf } from '../rows.ts'
import { contains, flat, isOnScreen, type ReadWindow, type SeenWindow, type Sight } from '../sight.ts'
import { type Commands, numbersOf, pointOf, Refusal, readOptions } from './command.ts'

/** Returns the element that a press at the point would hit. */
export function elementAt(windows: ReadWindow[], at: { x: number; y: number }) {
  // Only the first window at the point is searched. If it has no element there, the windows behind
  // it aren't tried.
  const window = windows.find((each) => isOnScreen(each) && contains(each.bounds, at))
  // What is painted later, or lies within another element, is read later.
  const element = window?.elements.findLast((each) => each.visible && contains(each.bounds, at))
  // A window without an element means that the point lies on a bare part of the window.
  return { window, element }
}

export function focusedElement(windows: ReadWindow[]) {
  for (const window of windows) {
    // A page can be focused as a whole. It is passed over, so that the search goes on to an
    // element within it.
    const element = window.elements.find((each) => each.focused && each.role !== 'webarea')
    if (element) return { window, element }
  }
  return undefined
}

/**
 * Alerts are passed over, so an app that shows only an alert has no front window. The result is
 * one of the windows passed in, which is why callers that pass read windows may cast it.
 */
const frontWindowOf = (windows: SeenWindow[], pid: number) =>
  windows.find((window) => window.app.pid === pid && isOnScreen(window) && !window.alert)

/** What the helper reads of other apps' elements. */
export function createReads(sight: Sight): Commands {
  /** Returns the windows that a dump covers, the front one first. */
  async function aimedAt(options: Record<string, string>): Promise<ReadWindow[]> {
    // `hwnd` overrules the other options and may give an empty list. Otherwise the app is the one
    // named by `pid`, or the front one. `focused-window` keeps only its front window, and without
    // that option its other windows and the alerts of all apps follow.
    const [all, front] = await Promise.all([sight.read(), sight.front()])
    const windows = all.filter(isOnScreen)
    if (options.hwnd) return windows.filter(({ id }) => id === Number(options.hwnd))
    const pid = Number(options.pid ?? front.pid)
    const first = frontWindowOf(windows, pid) as ReadWindow | undefined
    if (options['focused-window']) return first ? [first] : []
    const others = windows.filter((each) => each !== first && (each.app.pid === pid || each.alert))
    return first ? [first, ...others] : others
  }

  return {
    async dump({ args }) {
      const started = performance.now()
      const { options } = readOptions(args)
      const windows = await aimedAt(options)
      const omitted = { disabled: 0, offscreen: 0, virtualized: 0 }
      const incomplete: string[] = []
      let visited = 0
      // What is left of the allowed text, without limit by default. With a limit of 10, texts of
      // 6, 3 and 4 characters leave 4, 1 and -3, so the third is left out. It never grows again,
      // so later visible texts are left out too, while rows of other roles still pass.
      let text = Number(options['text-max'] ?? Number.POSITIVE_INFINITY)
      const elements = windows.flatMap((window, win) =>
        window.elements.filter(isRow).flatMap((element) => {
          // Counts each row looked at, including those that are then left out.
          visited++
          if (element.role === 'text' && element.visible) text -= element.name.length
          if (!element.visible) omitted.offscreen++
          else if (element.role === 'text' && text < 0) incomplete.push('text-cap')
          else return [rowOf(element, window, win)]
          return []
        }),
      )
      // `win` in a row is the index of its window in `windows`, which is how the rows of each
      // window are counted. `owned` compares each app with that of the first window.
      return {
        ok: true,
        elements,
        partial: false,
        ms: Math.round(performance.now() - started),
        visited,
        incomplete: [...new Set(incomplete)],
        omitted,
        windows: windows.map((window, win) => ({
          role: 'AXWindow',
          id: window.id,
          pid: window.app.pid,
          rows: elements.filter((row) => row.win === win).length,
          status: 'ok',
          partial: false,
          owned: window.app.pid === windows[0]?.app.pid,
          ...(window.alert ? { modal: true } : {}),
        })),
      }
    },

    async focused() {
      const found = focusedElement(await sight.read())
      // Having no focus is a normal answer here, not a refusal.
      if (!found) return { ok: true, none: true }
      const { element } = found
      return {
        ok: true,
        ...roleOf(element),
        label: element.name,
        editable: element.editable === true,
        in_dialog: /dialog/.test(element.group.role),
        ...(element.value === undefined ? {} : { value: element.value }),
      }
    },

    async hittest({ args }) {
      const at = pointOf(args)
      const { window, element } = elementAt(await sight.read(), at)
      if (!window) throw new Refusal('nothing-there')
      const { id, title, app, bounds } = window
      const about = { ok: true, pid: app.pid, window: { id, pid: app.pid } } as const
      // On a bare part of a window, the window itself is the answer, with its title and bounds.
      if (!element) return { ...about, role: 'AXWindow', label: title, ...flat(bounds) }
      const { name, editable, secure } = element
      // On a Mac, an empty field has an empty value.
      const value = element.value ?? (editable && !secure ? '' : undefined)
      return {
        ...about,
        ...hitOf(element),
        tag: kindOf(element).tag,
        title: name,
        ...(value === undefined ? {} : { value }),
        ...flat(element.bounds),
      }
    },

    async frontwindow() {
      const [windows, front] = await Promise.all([sight.windows(), sight.front()])
      const window = frontWindowOf(windows, front.pid)
      if (!window) throw new Refusal('no-window')
      return { ok: true, ...flat(window.bounds) }
    },

    async terminaltext({ args }) {
      // The window must belong to an app with "terminal" in its name, in any case. The texts are
      // joined without separators, in the order in which they were read.
      const [pid] = numbersOf(args.slice(0, 1))
      const window = frontWindowOf(await sight.read(), pid!) as ReadWindow | undefined
      if (!window) throw new Refusal('no-window')
      if (!/terminal/i.test(window.app.name)) throw new Refusal('not-a-terminal')
      return {
        ok: true,
        text: window.elements.map(terminalText).join(''),
        title: window.title,
        source: 'accessibility',
        truncated: false,
      }
    },
  }
}

/** The output, the prompt, and what is typed behind it. */
const terminalText = ({ role, name, value = '' }: ScreenElement) =>
  role === 'text' ? name : role === 'textbox' ? value : ''
