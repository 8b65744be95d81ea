import type { Frame } from '../../../shared/desktop/frame.ts'
import { MAYBE_ACTED, Refusal } from '../../program/commands/command.ts'
import type { CFRange, MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'

/** An app that hangs must not hold up the helper for longer. */
const ANSWER_SECONDS = 0.5

const NO_ANSWER = -25204

/** With it set, a Chromium browser builds the elements of its pages, and its windows move slowly. */
export const ENHANCED = 'AXEnhancedUserInterface'

/** The error words for the codes of the accessibility functions. Others mean that the element lacks the attribute. */
const REFUSALS: Record<number, string> = {
  [-25202]: 'stale-target',
  [NO_ANSWER]: 'app-not-responding',
  [-25206]: 'action-unsupported',
  [-25211]: 'not-trusted',
}

function check(code: number): void {
  const word = REFUSALS[code]
  if (word) throw new Refusal(word)
  if (code !== 0) throw new Refusal('failed', { code })
}

export type Attributes = ReturnType<typeof createAttributes>

/** Reads and changes the attributes of elements. Its results stay valid until the end of `objects.release`. */
export function createAttributes({ functions: mac }: MacSystem, objects: Objects) {
  const { own, name } = objects

  const desktop = mac.AXUIElementCreateSystemWide()
  // On this element, it applies to all elements that the process reads.
  mac.AXUIElementSetMessagingTimeout(desktop, ANSWER_SECONDS)
  const lists = new Map<readonly string[], Ref>()

  /** The names of attributes that are read together, which are never released. */
  function listOfNames(names: readonly string[]): Ref {
    const known = lists.get(names) ?? objects.createList(names.map(name))
    lists.set(names, known)
    return known
  }

  /** Returns undefined when the element has no such attribute. */
  function read(element: Ref, attribute: string): Ref | undefined {
    const value: [Ref | null] = [null]
    const code = mac.AXUIElementCopyAttributeValue(element, name(attribute), value)
    if (REFUSALS[code]) check(code)
    return code === 0 ? (own(value[0]) ?? undefined) : undefined
  }

  return {
    read,
    /** The element for the system as a whole. */
    desktop,
    app: (pid: number) => own(mac.AXUIElementCreateApplication(pid)),

    /** Reads many attributes with one message to the app. Those that the element lacks are undefined. */
    readAll<Name extends string>(element: Ref, names: readonly Name[]): { [Each in Name]?: Ref } {
      const values: [Ref | null] = [null]
      check(mac.AXUIElementCopyMultipleAttributeValues(element, listOfNames(names), 0, values))
      const found = objects.listOf(own(values[0]))
      return Object.fromEntries(names.map((each, at) => [each, found[at]])) as { [Each in Name]?: Ref }
    },

    /** Where a part of an element's text is shown; undefined for an element that can't tell. */
    boundsOf(element: Ref, range: CFRange): Frame | undefined {
      const value: [Ref | null] = [null]
      const wanted = objects.range(range)
      const code = mac.AXUIElementCopyParameterizedAttributeValue(
        ...([element, name('AXBoundsForRange'), wanted, value] as const),
      )
      return code === 0 ? objects.rectOf(own(value[0])) : undefined
    },

    pidOf(element: Ref): number {
      const pid: [number | null] = [null]
      check(mac.AXUIElementGetPid(element, pid))
      return pid[0] ?? 0
    },

    /** The window server's number of the window that the element is, or is in. */
    windowIdOf(element: Ref): number | undefined {
      const id: [number | null] = [null]
      return mac._AXUIElementGetWindow(element, id) === 0 ? id[0] || undefined : undefined
    },

    isSettable(element: Ref, attribute: string): boolean {
      const settable: [number | null] = [null]
      return mac.AXUIElementIsAttributeSettable(element, name(attribute), settable) === 0 && settable[0] === 1
    },
    set: (element: Ref, attribute: string, value: Ref) =>
      check(mac.AXUIElementSetAttributeValue(element, name(attribute), value)),
    /** An app answers only when it has finished: one that opens a menu or a dialog does so after that is closed. */
    perform(element: Ref, action: string): void {
      const code = mac.AXUIElementPerformAction(element, name(action))
      if (code === NO_ANSWER) throw new Refusal(MAYBE_ACTED)
      check(code)
    },
  }
}
