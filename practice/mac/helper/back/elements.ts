/*
 * Answers the helper's questions about elements from a fresh reading of the windows, and acts on
 * them by running functions in their pages. A point is resolved to a window, then to the last
 * element there, then to the chain of its parents. Acting lets the caller choose from that chain,
 * and finds the chosen element again by its id. Dumps take another path: they pick whole windows
 * and turn their elements into rows. Nothing is kept between calls.
 */
import type { ElementActions, Elements, FoundElement } from '../../../../src/helper/program/back.ts'
import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import { meantFor } from '../../../../src/helper/program/meant-element.ts'
import type { Point } from '../../../../src/platform/screen.ts'
import type { DevTools } from '../../chromium/devtools.ts'
import type { ScreenElement } from '../accessibility.ts'
import type { BrowserPages } from '../browser-pages.ts'
import { callOn } from '../nodes.ts'
import { hitOf, isRow, kindOf, roleOf, rowOf } from '../rows.ts'
import { contains, flat, frontWindowOf, isOnScreen, type ReadWindow, type Sight } from '../sight.ts'

/** Returns the element that a press at the point would hit. */
export function elementAt(windows: ReadWindow[], at: Point) {
  // The first match wins, so the windows have to come from front to back. A window that contains
  // the point hides those behind it even where it has no element.
  const window = windows.find((each) => isOnScreen(each) && contains(each.bounds, at))
  // What is painted later, or lies within another element, is read later.
  const element = window?.elements.findLast((each) => contains(each.inSight, at))
  return { window, element }
}

/** The element that a press at the point would hit, and those around it. */
function elementsAround(windows: ReadWindow[], at: Point) {
  const { window, element } = elementAt(windows, at)
  const around: ScreenElement[] = []
  // Climbs from the hit element by parent ids, so the innermost comes first. A parent that isn't
  // among the window's elements ends the climb.
  for (let each = element; each; ) {
    around.push(each)
    const { parent } = each
    each = window?.elements.find(({ id }) => id === parent)
  }
  return { window, around }
}

/**
 * Passes over a focused web area, which stands for the whole page, and goes on to the next window
 * if nothing else has the focus.
 */
export function focusedElement(windows: ReadWindow[]) {
  for (const window of windows) {
    const element = window.elements.find((each) => each.focused && each.role !== 'webarea')
    if (element) return { window, element }
  }
  return undefined
}

/**
 * Without an element, the window itself is described, under its own id as text.
 */
export function foundOf(window: ReadWindow, element: ScreenElement | undefined): FoundElement {
  const { id, title, app, bounds } = window
  const about = { pid: app.pid, window: id }
  if (!element) {
    const facts = { role: 'AXWindow', label: title, enabled: true, editable: false, secure: false }
    return { ...about, id: String(id), tag: 'window', ...facts, frame: flat(bounds) }
  }
  // An editable field without a value gets an empty one, but a secure field is left without, so
  // that it doesn't pass for empty.
  const { editable = false, secure = false } = element
  // On a Mac, an empty field has an empty value.
  const value = element.value ?? (editable && !secure ? '' : undefined)
  return {
    ...about,
    id: element.id,
    tag: kindOf(element).tag,
    ...roleOf(element),
    label: element.name,
    ...(value === undefined ? {} : { value }),
    frame: flat(element.bounds),
    enabled: element.enabled,
    editable,
    secure,
    inDialog: /dialog/.test(element.group.role),
  }
}

/**
 * Calls the setter of the prototype, because frameworks such as React put their own on the element
 * and would miss the change. Setting a value by script fires no events, so both are sent by hand.
 */
export const setText = `function (text) {
  const prototype = this instanceof HTMLTextAreaElement ? HTMLTextAreaElement : HTMLInputElement
  Object.getOwnPropertyDescriptor(prototype.prototype, 'value').set.call(this, text)
  this.dispatchEvent(new InputEvent('input', { bubbles: true, data: text, inputType: 'insertReplacementText' }))
  this.dispatchEvent(new Event('change', { bubbles: true }))
}`

/** The page scripts of the actions. */
export const ACTIONS = {
  press: 'function () { this.click() }',
  focus: 'function () { this.focus() }',
  // The app stays behind the others, as on a real Mac. A web page's rows can't be selected so.
  select: `function () {
    const isIgnored = this.dispatchEvent(new Event('select', { bubbles: true, cancelable: true }))
    if (isIgnored) throw new Error('not-settable')
  }`,
  'scroll-to-visible': `function () { this.scrollIntoView({ block: 'center', behavior: 'instant' }) }`,
  'show-menu': `function () {
    const { x, y, width, height } = this.getBoundingClientRect()
    const place = { clientX: x + width / 2, clientY: y + height / 2 }
    this.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, button: 2, ...place }))
  }`,
}

/** The helper's view of the elements in apps' windows. */
export function createElementBack(
  devtools: DevTools,
  sight: Sight,
  pages?: BrowserPages,
): { elements: Elements; elementActions: ElementActions } {
  return {
    elements: {
      async dump(asked) {
        const started = performance.now()
        const [all, front] = await Promise.all([sight.read(), sight.front()])
        const shown = all.filter(isOnScreen)
        // Without a pid, the dump covers the app in front.
        const windows = aimedAt(shown, asked.pid ?? front.pid, asked)
        const omitted = { disabled: 0, offscreen: 0, virtualized: 0 }
        const incomplete = pages?.request(windows) ? ['tree-unhealthy'] : []
        let visited = 0
        // What is left for visible text. With a limit of 10, a text of 6 characters leaves 4 and
        // is kept; one of 5 then leaves -1 and is dropped. The count never rises again, so later
        // texts are dropped too, while rows of other roles still come.
        let text = asked.textMax ?? Number.POSITIVE_INFINITY
        const elements = windows.flatMap((window, win) =>
          window.elements.filter(isRow).flatMap((element) => {
            // Counts the rows that are left out as well.
            visited++
            if (element.role === 'text' && element.visible) text -= element.name.length
            // Comes before the text limit, so a hidden text is counted as offscreen and not as cut
            // off. When scrolled content is asked for, hidden text is returned without using up
            // the limit.
            if (!element.visible && !asked.scrolled) omitted.offscreen++
            else if (element.role === 'text' && text < 0) incomplete.push('text-cap')
            else return [rowOf(element, window, win)]
            return []
          }),
        )
        return {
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
        return found && foundOf(found.window, found.element)
      },
      async around(point) {
        const { window, around } = elementsAround(await sight.read(), point)
        if (!window) return []
        // Where the point lies in a window but on no element, the window stands in for one.
        return around.length > 0 ? around.map((each) => foundOf(window, each)) : [foundOf(window, undefined)]
      },
    },

    elementActions: {
      // Returns what was read before the action, so a value set here doesn't show in the result.
      async act(at, action, choose = meantFor(action.kind)) {
        const { window, around } = elementsAround(await sight.read(), at)
        if (!window) throw new Refusal('nothing-there')
        const found = choose(around.map((each) => foundOf(window, each)))
        // Holds only if the choice is one of the elements offered, since the id is looked up in
        // the same chain.
        const element = around.find(({ id }) => id === found.id)!
        if (action.kind === 'set-value') {
          // Being editable is checked first, so a secure field that can't be edited is refused as
          // not settable.
          if (!element.editable) throw new Refusal('not-settable')
          if (element.secure) throw new Refusal('secure-field')
          await callOn(devtools, element, setText, action.text)
        } else {
          // Being disabled refuses a press alone; the other actions still run.
          if (action.kind === 'press' && !element.enabled)
            throw new Refusal('disabled', { hit: hitOf(element) })
          await callOn(devtools, element, ACTIONS[action.kind])
        }
        return found
      },
    },
  }
}

/** Returns the windows that a dump covers, the front one first. */
function aimedAt(
  windows: ReadWindow[],
  pid: number,
  { window, focusedWindow }: { window?: number | undefined; focusedWindow: boolean },
): ReadWindow[] {
  // A window's id outweighs both the pid and the wish for the focused window. An id that isn't on
  // screen gives an empty dump.
  if (window) return windows.filter(({ id }) => id === window)
  const first = frontWindowOf(windows, pid)
  if (focusedWindow) return first ? [first] : []
  // Alerts are included whichever app they belong to, since they can cover the app that was asked
  // for. The dump's owned flag tells them from the app's own windows.
  const others = windows.filter((each) => each !== first && (each.app.pid === pid || each.alert))
  return first ? [first, ...others] : others
}
