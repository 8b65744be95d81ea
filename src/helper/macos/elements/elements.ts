import type { Frame, Point } from '../../../shared/desktop/frame.ts'
import { pointInside, sameFrame } from '../../../shared/desktop/frame.ts'
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import type { ElementAction, ElementActions, Elements, FoundElement } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import { type ListedWindow, type ListWindows, WINDOW_LAYER } from '../desktop/window-list.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { isDialog, isPassword, isTextField } from './kinds.ts'
import { createElementReader, type ReadElement } from './read-element.ts'
import { readWindow, type WindowReading } from './read-window.ts'

const DEFAULT_BUDGET_MS = 2000

const ACTIONS: Record<
  Exclude<ElementAction['kind'], 'set-value'>,
  { action: string } | { attribute: string }
> = {
  press: { action: 'AXPress' },
  'scroll-to-visible': { action: 'AXScrollToVisible' },
  focus: { attribute: 'AXFocused' },
  select: { attribute: 'AXSelected' },
}

interface ElementsDeps {
  system: MacSystem
  objects: Objects
  attributes: Attributes
  listWindows: ListWindows
  frontPid(): number
}

const rounded = ({ x, y, w, h }: Frame): Frame => {
  const [left, top] = [Math.round(x), Math.round(y)]
  return { x: left, y: top, w: Math.round(x + w) - left, h: Math.round(y + h) - top }
}

/** The elements of other apps' windows. */
export function createElements(deps: ElementsDeps): { elements: Elements; elementActions: ElementActions } {
  const { system, objects, attributes, listWindows, frontPid } = deps
  const readElement = createElementReader(objects, attributes)
  /** The apps that have been asked for their whole tree. */
  const asked = new Set<number>()

  const idOf = (ref: Ref) => String(system.functions.CFHash(ref))

  /** The accessibility tree doesn't name the window's number, so it is found by its place. */
  function numberOf(pid: number, frame: Frame | undefined): number | undefined {
    const window = listWindows('on-screen').find(
      (each) => each.pid === pid && frame && sameFrame(each, frame),
    )
    return window?.id
  }

  /** An Electron app shows its tree only to a client that asks for it; the others lack the attribute. */
  function openTree(app: Ref, pid: number): void {
    if (asked.has(pid)) return
    asked.add(pid)
    try {
      attributes.set(app, 'AXManualAccessibility', objects.yes())
    } catch {
      // It is no such app.
    }
  }

  /** The app's windows, the front one first. */
  function windowsOf(pid: number): Ref[] {
    const app = attributes.app(pid)
    openTree(app, pid)
    const front = objects.elementOf(attributes.read(app, 'AXFocusedWindow'))
    const all = objects.listOf(attributes.read(app, 'AXWindows'))
    if (!front) return all
    return [front, ...all.filter((each) => idOf(each) !== idOf(front))]
  }

  function rowOf(
    { element, document }: WindowReading['elements'][number],
    about: { pid: number; windowId?: number; win: number },
  ) {
    const { ref, tag = '', role, subrole, label, value, frame, enabled, focused, facts } = element
    const { win, pid, windowId } = about
    return {
      tag,
      label,
      role,
      ...(subrole ? { subrole } : {}),
      ...(value === undefined ? {} : { value }),
      ...facts,
      ...(focused ? { focused } : {}),
      enabled,
      win,
      ...rounded(frame!),
      target: {
        source: 'ax',
        id: idOf(ref),
        pid,
        ...(windowId === undefined ? {} : { windowId }),
        ...(document ? { document } : {}),
      },
    } satisfies HelperElement
  }

  function foundOf(element: ReadElement): FoundElement {
    const { ref, role, subrole, tag, label, value, frame, enabled } = element
    const pid = attributes.pidOf(ref)
    const window = tag === 'window' ? ref : objects.elementOf(attributes.read(ref, 'AXWindow'))
    const facts = window ? readElement(window) : undefined
    const number = numberOf(pid, facts?.frame)
    return {
      id: idOf(ref),
      tag: tag ?? 'group',
      role,
      ...(subrole ? { subrole } : {}),
      label,
      ...(value === undefined ? {} : { value }),
      ...(frame ? { frame: rounded(frame) } : {}),
      pid,
      ...(number === undefined ? {} : { window: number }),
      enabled,
      editable: isTextField(role) && attributes.isSettable(ref, 'AXValue'),
      secure: isPassword(subrole),
      inDialog: isDialog(facts?.subrole),
    }
  }

  function refAt({ x, y }: Point): Ref | undefined {
    const found: [Ref | null] = [null]
    const code = system.functions.AXUIElementCopyElementAtPosition(attributes.desktop, x, y, found)
    return code === 0 ? (objects.own(found[0]) ?? undefined) : undefined
  }

  const windowAt = (point: Point) =>
    listWindows('on-screen').find((each) => each.layer >= WINDOW_LAYER && pointInside(point, each))

  return {
    elements: {
      async dump({ pid = frontPid(), window, focusedWindow, budgetMs = DEFAULT_BUDGET_MS, textMax }) {
        const started = performance.now()
        return objects.release(() => {
          const owner = window ? listWindows('all').find(({ id }) => id === window) : undefined
          const refs = windowsOf(owner?.pid ?? pid)
          const aimed = focusedWindow ? refs.slice(0, 1) : refs
          const readings = aimed
            .map((ref) => readWindow(ref, readElement, started + budgetMs))
            .filter(({ window: { frame } }) => !owner || (frame && sameFrame(frame, owner)))
          if (readings.length === 0) throw new Refusal('no-window')
          let text = textMax ?? Number.POSITIVE_INFINITY
          const numbers = readings.map(({ window: { frame } }) => numberOf(owner?.pid ?? pid, frame))
          const elements = readings.flatMap((reading, win) =>
            reading.elements
              .filter(({ element }) => {
                if (element.tag === 'text') text -= element.label.length
                return element.tag !== 'text' || text >= 0
              })
              .map((each) =>
                rowOf(each, { win, pid: owner?.pid ?? pid, ...(numbers[win] && { windowId: numbers[win] }) }),
              ),
          )
          const partial = readings.some((reading) => reading.partial)
          const sum = (part: 'visited' | 'offscreen') =>
            readings.reduce((all, reading) => all + reading[part], 0)
          return {
            elements,
            partial,
            ms: Math.round(performance.now() - started),
            visited: sum('visited'),
            incomplete: [...(partial ? ['time'] : []), ...(text < 0 ? ['text-cap'] : [])],
            omitted: { offscreen: sum('offscreen') },
            windows: readings.map((reading, win) => ({
              role: reading.window.role,
              ...(numbers[win] && { id: numbers[win] }),
              pid: owner?.pid ?? pid,
              rows: elements.filter((row) => row.win === win).length,
              status: 'ok',
              partial: reading.partial,
              owned: true,
              ...(isDialog(reading.window.subrole) && { modal: true }),
            })),
          }
        })
      },

      focused: async () =>
        objects.release(() => {
          const ref = objects.elementOf(attributes.read(attributes.desktop, 'AXFocusedUIElement'))
          return ref ? foundOf(readElement(ref)) : undefined
        }),

      at: async (point) =>
        objects.release(() => {
          const ref = refAt(point)
          if (ref) return foundOf(readElement(ref))
          // An app that doesn't answer still has its windows.
          const window = windowAt(point)
          return window && foundWindow(window)
        }),
    },

    elementActions: {
      act: async (at, action, checkFound) =>
        objects.release(() => {
          const ref = refAt(at)
          if (!ref) throw new Refusal('nothing-there')
          const found = foundOf(readElement(ref))
          checkFound?.(found)
          if (action.kind === 'set-value') {
            if (found.secure) throw new Refusal('secure-field')
            if (!found.editable) throw new Refusal('not-settable')
            attributes.set(ref, 'AXValue', objects.text(action.text))
            return found
          }
          if (!found.enabled) throw new Refusal('disabled', { hit: { role: found.role, label: found.label } })
          const how = ACTIONS[action.kind]
          if ('action' in how) attributes.perform(ref, how.action)
          else attributes.set(ref, how.attribute, objects.yes())
          return found
        }),
    },
  }
}

const foundWindow = ({ id, title, owner, pid, x, y, w, h }: ListedWindow): FoundElement => ({
  id: String(id),
  tag: 'window',
  role: 'AXWindow',
  label: title ?? owner,
  frame: { x, y, w, h },
  pid,
  window: id,
  enabled: true,
  editable: false,
  secure: false,
})
