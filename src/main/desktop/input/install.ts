import type { Platform } from '../../../platform/platform.ts'
import type { ExitMarkers } from '../../lifecycle/exit-markers.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Apps } from '../apps/install.ts'
import { watchFront } from '../focus/front-change.ts'
import type { Helper } from '../helper/install.ts'
import type { Windows } from '../windows/install.ts'
import { createChordGuard } from './chord-guard.ts'
import { createDeliveryPersistence } from './delivery-file.ts'
import { createDeliveryTable } from './delivery-table.ts'
import { createInputCancel } from './input-cancel.ts'
import { createInputHold } from './input-hold.ts'
import { createInputRoutes } from './input-routes.ts'
import { createKeyPresses } from './key-presses.ts'
import { nativePasteboardBridge } from './pasteboard-bridge.ts'
import { createTargetedPointer } from './pid-click.ts'
import { createPointer } from './pointer.ts'
import { createTyping } from './typing.ts'
import { createWindowSnap } from './window-snap.ts'

interface InputDeps {
  platform: Platform
  lifecycle: Lifecycle
  exitMarkers: Pick<ExitMarkers, 'didCutOffTask'>
  helper: Helper
  windows: Windows
  apps: Apps
}

export type Input = ReturnType<typeof installInput>

/** Keyboard and pointer input. The process has one instance, so that one stop cancels all input in progress. */
export function installInput({ platform, lifecycle, exitMarkers, helper, windows, apps }: InputDeps) {
  const { clipboard, os, screen } = platform
  const { axBinaryPath, cancelQueuedInput, runHelper, runHelperOnce } = helper
  const macBackend = () => helper.getMacDaemonStack().backend
  const cancel = createInputCancel({ cancelQueuedInput, runHelper, runHelperOnce })
  const routes = createInputRoutes({ os, cancel, axBinaryPath, runHelper, axControlAllowed, macBackend })
  let pointerOperations = 0
  const performPointer: typeof routes.perform = (failure, work) => {
    pointerOperations++
    return routes.perform(failure, work).finally(() => pointerOperations--)
  }
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  const pointer = createPointer({ os, screen, cancel, routes: { ...routes, perform: performPointer } })
  const keys = createKeyPresses({
    os,
    cancel,
    routes,
    guardChord: createChordGuard(os.name),
    snapFrontWindow: createWindowSnap({
      cancel,
      routes,
      screen,
      runHelper,
      listWindows: windows.listWindows,
      winWindowState: windows.winWindowState,
      moveWindow: windows.moveWindow,
    }),
  })
  const typing = createTyping({
    clipboard,
    cancel,
    routes,
    keys,
    bridge: nativePasteboardBridge({ os, runHelperOnce, axControlAllowed, macBackend }),
    clickAt: pointer.clickAt,
    getLastUserFrontmostApp: apps.getLastUserFrontmostApp,
    watchFront: (app) => watchFront(apps.focusGuard, app),
    isTerminalTarget: apps.isTerminalTarget,
  })
  const deliveryTable = createDeliveryTable()
  const persistDeliveryTables = ({ path }: { path: string }) =>
    deliveryTable.attach(createDeliveryPersistence(path))

  lifecycle.onStart('input', () => {
    persistDeliveryTables({ path: lifecycle.keep('inputDelivery') })
    if (!exitMarkers.didCutOffTask()) return
    // That task may have been dragging, and nothing else would release the button.
    cancel.trackMouseButton(true)
    void cancel.releaseTrackedInputsBestEffort()
  })
  return {
    ...cancel,
    ...createInputHold(),
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...pointer,
    ...createTargetedPointer({ perform: performPointer, axBinaryPath, runHelperOnce, axControlAllowed }),
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...keys,
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...typing,
    runAx: routes.runAx,
    synthInputHot: routes.synthInputHot,
    /** Keys cannot hit one of Jarn's windows, so those stay clickable while it types: the user may press Stop. */
    synthPointerHot: () => pointerOperations > 0,
    lastSynthInputAt: routes.lastSynthInputAt,
    noteSynthInput: routes.noteSynthInput,
    deliveryTable,
    persistDeliveryTables,
  }
}
