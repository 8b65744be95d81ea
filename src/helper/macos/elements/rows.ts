import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import { rounded } from '../desktop/places.ts'
import type { Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { Attributes } from './attributes.ts'
import { ifReadable, type WindowReading } from './read-window.ts'

interface RowWindow {
  /** Its place in the reply's list. */
  win: number
  pid: number
  windowId: number | undefined
}

interface RowDeps {
  objects: Objects
  attributes: Attributes
  idOf(ref: Ref): string
}

/** Returns a function that makes a row of each element that was read in a window. */
export const createRowReader = ({ objects, attributes, idOf }: RowDeps) =>
  function rowsOf(reading: WindowReading, { win, pid, windowId }: RowWindow): HelperElement[] {
    const button = ifReadable(() => objects.elementOf(attributes.read(reading.window.ref, 'AXDefaultButton')))
    /** The button that Return presses. */
    const defaultId = button && idOf(button)
    return reading.elements.map(({ element, document }) => {
      const { ref, tag = '', role, subrole, label, value, frame, enabled, focused, facts } = element
      const id = idOf(ref)
      return {
        tag,
        label,
        role,
        ...(subrole ? { subrole } : {}),
        ...(value === undefined ? {} : { value }),
        ...facts,
        ...(focused ? { focused } : {}),
        ...(id === defaultId ? { isDefault: true } : {}),
        enabled,
        win,
        ...rounded(frame!),
        target: {
          source: 'ax',
          id,
          pid,
          ...(windowId === undefined ? {} : { windowId }),
          ...(document ? { document } : {}),
        },
      }
    })
  }
