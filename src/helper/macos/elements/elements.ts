import type { ElementAction, ElementActions, Elements } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import { createDump } from './dump.ts'
import { createFinder, type FindDeps } from './find-element.ts'

const ACTIONS: Record<
  Exclude<ElementAction['kind'], 'set-value'>,
  { action: string } | { attribute: string }
> = {
  press: { action: 'AXPress' },
  'scroll-to-visible': { action: 'AXScrollToVisible' },
  focus: { attribute: 'AXFocused' },
  select: { attribute: 'AXSelected' },
}

interface ElementsDeps extends FindDeps {
  frontPid(): number
}

/** The elements of other apps' windows. */
export function createElements(deps: ElementsDeps): { elements: Elements; elementActions: ElementActions } {
  const { objects, attributes } = deps
  const { idOf, describe, refAt, windowAt } = createFinder(deps)

  return {
    elements: {
      dump: createDump({ ...deps, idOf }),
      focused: async () =>
        objects.release(() => {
          const ref = objects.elementOf(attributes.read(attributes.desktop, 'AXFocusedUIElement'))
          return ref ? describe(ref) : undefined
        }),
      at: async (point) =>
        objects.release(() => {
          const ref = refAt(point)
          return ref ? describe(ref) : windowAt(point)
        }),
    },

    elementActions: {
      act: async (at, action, check) =>
        objects.release(() => {
          const ref = refAt(at)
          if (!ref) throw new Refusal('nothing-there')
          const found = describe(ref)
          check?.(found)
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
