import type { SystemDialogs } from '../../program/back.ts'
import type { Attributes } from '../elements/attributes.ts'
import { isDialog } from '../elements/kinds.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import type { RunningApps } from './apps.ts'
import { type ListWindows, WINDOW_LAYER } from './window-list.ts'

interface SystemDialogsDeps {
  system: MacSystem
  objects: Objects
  attributes: Attributes
  listWindows: ListWindows
  running: RunningApps
}

/** Finds the dialogs that the system puts above all apps. */
export function createSystemDialogs(deps: SystemDialogsDeps): SystemDialogs {
  const { system, objects, attributes, listWindows, running } = deps
  const { textOf, booleanOf, pointOf, sizeOf, listOf } = objects

  function isOfTheSystem(pid: number): boolean {
    const app = running.appOf(pid)
    return !app || app.bundle.startsWith('com.apple.')
  }

  function dialogOf(window: Ref, pid: number) {
    const facts = attributes.readAll(window, ATTRIBUTES)
    const subrole = textOf(facts.AXSubrole)
    const [place, size] = [pointOf(facts.AXPosition), sizeOf(facts.AXSize)]
    if (!isDialog(subrole) || !place || !size) return []
    // macOS reports each borderless floating panel as a dialog, also one that a menu bar app always shows.
    if (!booleanOf(facts.AXModal) && !isOfTheSystem(pid)) return []
    return [{ pid, subrole: subrole!, title: textOf(facts.AXTitle) ?? '', ...place, w: size.x, h: size.y }]
  }

  function dialogsOf(pid: number) {
    try {
      return listOf(attributes.read(attributes.app(pid), 'AXWindows')).flatMap((window) =>
        dialogOf(window, pid),
      )
    } catch {
      // Its windows are reported all the same.
      return []
    }
  }

  return {
    read: async () =>
      objects.release(() => {
        const windows = listWindows('on-screen')
        // Only processes without a place in the Dock show dialogs of the system.
        const above = windows.filter(({ layer, pid }) => layer > WINDOW_LAYER && !running.appOf(pid)?.regular)
        const owners = new Set(system.functions.AXIsProcessTrusted() ? above.map(({ pid }) => pid) : [])
        return {
          windows: windows.map(({ owner, pid, layer, x, y, w, h }) => ({
            owner,
            bundle: running.appOf(pid)?.bundle ?? '',
            pid,
            layer,
            x,
            y,
            w,
            h,
          })),
          ax: [...owners].flatMap(dialogsOf),
        }
      }),
  }
}

const ATTRIBUTES = ['AXSubrole', 'AXTitle', 'AXModal', 'AXPosition', 'AXSize'] as const
