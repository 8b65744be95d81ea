/*
 * Builds the two readers that tell what state the desktop is in and whether a system dialog is in
 * front, from the platform, the helper, the windows and the apps. It only wires them together.
 */
import type { Platform } from '../../../platform/platform.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Apps } from '../apps/install.ts'
import type { Helper } from '../helper/install.ts'
import type { Windows } from '../windows/install.ts'
import { createDesktopStateReader } from './desktop-state.ts'
import { createSystemModalReader } from './system-modal.ts'

interface GuardsDeps {
  platform: Platform
  helper: Helper
  windows: Windows
  apps: Apps
}

export type Guards = ReturnType<typeof installGuards>

/** Detects system dialogs and locked screens, which must not receive input. */
export function installGuards({ platform: { os, power }, helper, windows, apps }: GuardsDeps) {
  // Has to exist before the dialog reader, which takes it as a dependency. Callers get the same
  // function, so both go through one reader.
  const readDesktopState = createDesktopStateReader({
    os,
    runHelper: helper.runHelper,
    isLocked: power.isLocked,
  })
  const systemModal = createSystemModalReader({
    os,
    runHelper: helper.runHelper,
    getFrontmostAppInfo: apps.getFrontmostAppInfo,
    listWindows: windows.listWindows,
    readDesktopState,
    axControlAllowed,
  })
  return { readDesktopState, ...systemModal }
}
