import { type Point, pointInside } from '../../../shared/desktop/frame.ts'
import type { FoundElement } from '../../program/back.ts'
import { isSamePlace, rounded } from '../desktop/places.ts'
import { type ListedWindow, type ListWindows, WINDOW_LAYER } from '../desktop/window-list.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { isDialog, isPassword, isTextField } from './kinds.ts'
import type { ElementReader } from './read-element.ts'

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
  const idOf = (ref: Ref) => String(system.functions.CFHash(ref))

  function describe(ref: Ref): FoundElement {
    const { role, subrole, tag, label, value, frame, enabled } = readElement(ref)
    const pid = attributes.pidOf(ref)
    const owner = tag === 'window' ? ref : objects.elementOf(attributes.read(ref, 'AXWindow'))
    const window = owner ? readElement(owner) : undefined
    const listed = listWindows('on-screen').find(
      (each) => each.pid === pid && isSamePlace(each, window?.frame),
    )
    return {
      id: idOf(ref),
      tag: tag ?? 'group',
      role,
      ...(subrole ? { subrole } : {}),
      label,
      ...(value === undefined ? {} : { value }),
      ...(frame ? { frame: rounded(frame) } : {}),
      pid,
      ...(listed ? { window: listed.id } : {}),
      enabled,
      editable: isTextField(role) && attributes.isSettable(ref, 'AXValue'),
      secure: isPassword(subrole),
      inDialog: isDialog(window?.subrole),
    }
  }

  function refAt({ x, y }: Point): Ref | undefined {
    const found: [Ref | null] = [null]
    const code = system.functions.AXUIElementCopyElementAtPosition(attributes.desktop, x, y, found)
    return code === 0 ? (objects.own(found[0]) ?? undefined) : undefined
  }

  return {
    idOf,
    describe,
    refAt,
    /** An app that doesn't answer still has its windows. */
    windowAt(point: Point): FoundElement | undefined {
      const window = listWindows('on-screen').find(
        (each) => each.layer >= WINDOW_LAYER && pointInside(point, each),
      )
      return window && foundWindow(window)
    },
  }
}
