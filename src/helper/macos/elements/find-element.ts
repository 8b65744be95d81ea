/*
 * Finds the element at a point with those around it, and turns references into plain descriptions.
 * A search asks the system for the innermost element and then climbs from parent to parent,
 * describing each with the facts of the one window they share. `windowAt` uses the window list
 * instead, for when no element is found. References are valid only inside the caller's
 * `objects.release`, so these functions must be called within one.
 */
import { type Point, pointInside } from '../../../shared/desktop/frame.ts'
import type { FoundElement } from '../../program/back.ts'
import { rounded } from '../desktop/places.ts'
import { type ListedWindow, type ListWindows, WINDOW_LAYER } from '../desktop/window-list.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { isDialog, isPassword, isTextField } from './kinds.ts'
import type { ElementReader } from './read-element.ts'
import { ifReadable } from './read-window.ts'

/** A caption may lie some groups below its control. */
const MAX_PARENTS = 6

export interface FindDeps {
  system: MacSystem
  objects: Objects
  attributes: Attributes
  listWindows: ListWindows
  readElement: ElementReader
}

/** Stands for a window that has no element. */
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

/** Finds single elements, and describes them. */
export function createFinder({ system, objects, attributes, listWindows, readElement }: FindDeps) {
  // Equal references have the same hash, so an element keeps its id when it is read again through
  // another reference.
  const idOf = (ref: Ref) => String(system.functions.CFHash(ref))

  function windowOf(ref: Ref) {
    const pid = attributes.pidOf(ref)
    // Where AXWindow gives nothing, the element itself is taken for the window.
    const owner = objects.elementOf(attributes.read(ref, 'AXWindow'))
    const window = readElement(owner ?? ref)
    return { pid, id: attributes.windowIdOf(owner ?? ref), inDialog: isDialog(window.subrole) }
  }

  function describe(ref: Ref, { pid, id, inDialog } = windowOf(ref)): FoundElement {
    // `isSettable` is asked only for text fields, so another element whose value can be set, such
    // as a slider, still isn't `editable`. Facts that are missing are left out of the result
    // instead of being there as undefined.
    const { role, subrole, tag, label, value, frame, enabled } = readElement(ref)
    return {
      id: idOf(ref),
      tag: tag ?? 'group',
      role,
      ...(subrole ? { subrole } : {}),
      label,
      ...(value === undefined ? {} : { value }),
      ...(frame ? { frame: rounded(frame) } : {}),
      pid,
      ...(id === undefined ? {} : { window: id }),
      enabled,
      editable: isTextField(role) && attributes.isSettable(ref, 'AXValue'),
      secure: isPassword(subrole),
      inDialog,
    }
  }

  function refAt({ x, y }: Point): Ref | undefined {
    const found: [Ref | null] = [null]
    const code = system.functions.AXUIElementCopyElementAtPosition(attributes.desktop, x, y, found)
    // The call puts its result into the one place of `found`, and 0 is its code for success. The
    // caller owns a copied reference, so it is handed to `objects.own`.
    return code === 0 ? (objects.own(found[0]) ?? undefined) : undefined
  }

  /** The innermost element at the point, then those around it, below their window. */
  function around(point: Point): { ref: Ref; found: FoundElement }[] {
    const innermost = refAt(point)
    if (!innermost) return []
    // The window is looked up once and passed on; without it, `describe` would ask the app for the
    // same window again at each parent.
    const window = windowOf(innermost)
    const all = [{ ref: innermost, found: describe(innermost, window) }]
    // At most seven elements come out: the innermost one and six parents.
    for (let parents = 0; parents < MAX_PARENTS; parents++) {
      // A parent that can't be read ends the climb but keeps what was found so far. Only the
      // innermost element has no such guard, so an error there reaches the caller.
      const ref = ifReadable(() => objects.elementOf(attributes.read(all.at(-1)!.ref, 'AXParent')))
      const found = ref && ifReadable(() => describe(ref, window))
      // The window and the application are left out, as they lie around everything and would match
      // any point.
      if (!found || found.tag === 'window' || found.role === 'AXApplication') break
      all.push({ ref, found })
    }
    return all
  }

  return {
    idOf,
    describe,
    refAt,
    around,
    /** An app that doesn't answer still has its windows. */
    windowAt(point: Point): FoundElement[] {
      // Windows on a lower layer than WINDOW_LAYER are passed over, and of several at the point
      // the first in the list wins.
      const window = listWindows('on-screen').find(
        (each) => each.layer >= WINDOW_LAYER && pointInside(point, each),
      )
      return window ? [foundWindow(window)] : []
    },
  }
}
