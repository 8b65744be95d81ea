/*
 * Describes the focused element or those around a point, and acts on one of them. Both `around`
 * and `act` start from the same search at a point; `act` then lets `choose` pick one description
 * and goes back from it to the reference. Each call does its whole work inside one
 * `objects.release`, so only descriptions leave it, never references.
 */
import type { ElementAction, ElementActions, Elements } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import { meantFor } from '../../program/meant-element.ts'
import { createDump } from './dump.ts'
import { createFinder, type FindDeps } from './find-element.ts'
import type { PageTrees } from './page-trees.ts'

/**
 * There are two ways to act: performing an action, or setting an attribute to true. 'set-value' is
 * kept out by the type, because it carries a text and has its own checks.
 */
const ACTIONS: Record<
  Exclude<ElementAction['kind'], 'set-value'>,
  { action: string } | { attribute: string }
> = {
  press: { action: 'AXPress' },
  'scroll-to-visible': { action: 'AXScrollToVisible' },
  'show-menu': { action: 'AXShowMenu' },
  focus: { attribute: 'AXFocused' },
  select: { attribute: 'AXSelected' },
}

interface ElementsDeps extends FindDeps {
  frontPid(): number
  pageTrees: PageTrees
}

/** The elements of other apps' windows. */
export function createElements(deps: ElementsDeps): { elements: Elements; elementActions: ElementActions } {
  const { objects, attributes } = deps
  const { idOf, describe, around, windowAt } = createFinder(deps)

  return {
    elements: {
      dump: createDump({ ...deps, idOf }),
      focused: async () =>
        objects.release(() => {
          const ref = objects.elementOf(attributes.read(attributes.desktop, 'AXFocusedUIElement'))
          return ref ? describe(ref) : undefined
        }),
      around: async (point) =>
        objects.release(() => {
          const found = around(point).map((each) => each.found)
          // The list is empty only when there is neither an element nor a window at the point.
          return found.length > 0 ? found : windowAt(point)
        }),
    },

    elementActions: {
      act: async (at, action, choose = meantFor(action.kind)) =>
        objects.release(() => {
          const all = around(at)
          const found = choose(all.map((each) => each.found))
          // The reference is found again by the identity of the description, so `choose` must
          // return one of the objects it was given; an equal copy would match nothing.
          const { ref } = all.find((each) => each.found === found)!
          if (action.kind === 'set-value') {
            // This comes before the check for `editable`, so that a password field is refused with
            // its own reason even if its value could be set.
            if (found.secure) throw new Refusal('secure-field')
            if (!found.editable) throw new Refusal('not-settable')
            attributes.set(ref, 'AXValue', objects.text(action.text))
            return found
          }
          if (!found.enabled) throw new Refusal('disabled', { hit: { role: found.role, label: found.label } })
          const how = ACTIONS[action.kind]
          if ('action' in how) attributes.perform(ref, how.action)
          else attributes.set(ref, how.attribute, objects.yes())
          // The description was read before the action, so it tells the state from before it, for
          // example an unselected row that is now selected.
          return found
        }),
    },
  }
}
