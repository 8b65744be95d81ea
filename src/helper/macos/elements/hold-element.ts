/*
 * Finds the element that fills a given frame in a given process, keeps a reference to it, and
 * returns a function that tells where it is now. The search starts at the centre of the frame and
 * climbs through the parents; each later call reads the place anew and gives undefined when the
 * element isn't shown.
 */
import { centreInside, centreOf } from '../../../shared/desktop/frame.ts'
import type { HoldElement } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import { isSamePlace } from '../desktop/places.ts'
import type { Ref } from '../system/functions.ts'
import { createFinder, type FindDeps } from './find-element.ts'

/**
 * Eight elements are compared at most: the one at the point and seven above it.
 */
const MAX_PARENTS = 8

/** Holds a reference to an element, which stays the same while the element moves. */
export function createHoldElement(deps: FindDeps): HoldElement {
  const { system, objects, attributes, readElement } = deps
  const { refAt } = createFinder(deps)
  const related = (element: Ref, name: string) => objects.elementOf(attributes.read(element, name))

  return (pid, frame) => {
    const held = objects.release(() => {
      let element = refAt(centreOf(frame))
      // What is under the point may be a part of the element.
      for (let parents = 0; element && parents < MAX_PARENTS; parents++) {
        // The process must match as well, since a window of another app may cover the point. The
        // reference is retained because it has to outlast this `objects.release`.
        if (isSamePlace(readElement(element).frame, frame) && attributes.pidOf(element) === pid)
          return system.functions.CFRetain(element)
        element = related(element, 'AXParent')
      }
      throw new Refusal('nothing-there')
    })
    return () =>
      objects.release(() => {
        const now = readElement(held).frame
        const window = related(held, 'AXWindow')
        const around = window && readElement(window).frame
        // An element scrolled out of sight still has a size, so its centre is compared with the
        // window: in one that ends at x 800, an element at 790 with a width of 40 has its centre
        // at 810 and counts as hidden.
        const isShown = now && now.w > 0 && now.h > 0 && (!around || centreInside(now, around))
        return isShown ? now : undefined
      })
  }
}
