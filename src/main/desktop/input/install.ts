import { join } from 'node:path'
import type { Jarn } from '../../jarn.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { createChordGuard } from './chord-guard.ts'
import { createDeliveryPersistence } from './delivery-file.ts'
import { createDeliveryTable } from './delivery-table.ts'
import { createInputCancel } from './input-cancel.ts'
import { createInputRoutes } from './input-routes.ts'
import { createKeyPresses } from './key-presses.ts'
import { nativePasteboardBridge } from './pasteboard-bridge.ts'
import { createTargetedPointer } from './pid-click.ts'
import { createPointer } from './pointer.ts'
import { createTyping } from './typing.ts'
import { createWindowSnap } from './window-snap.ts'

export type Input = ReturnType<typeof createInput>

/** The hands: one set for the whole process, so that one stop ends whatever they are at. */
function createInput(jarn: Jarn) {
  const { platform, helper } = jarn
  const { clipboard, os, screen } = platform
  const macBackend = () => helper.getMacDaemonStack().backend
  const cancel = createInputCancel(helper)
  const routes = createInputRoutes({ ...helper, os, cancel, axControlAllowed, macBackend })
  const pointer = createPointer({ os, screen, cancel, routes })
  const keys = createKeyPresses({
    os,
    cancel,
    routes,
    guardChord: createChordGuard(os.name),
    snapFrontWindow: createWindowSnap({
      ...helper,
      cancel,
      routes,
      screen,
      listWindows: (options) => jarn.windows.listWindows(options),
      winWindowState: (id, pid, state) => jarn.windows.winWindowState(id, pid, state),
      moveWindow: (window, to) => jarn.windows.moveWindow(window, to),
    }),
  })
  const typing = createTyping({
    clipboard,
    cancel,
    routes,
    keys,
    bridge: nativePasteboardBridge({ ...helper, os, axControlAllowed, macBackend }),
    clickAt: pointer.clickAt,
    getLastUserFrontmostApp: () => jarn.apps.getLastUserFrontmostApp(),
    isTerminalTarget: (name, bundle) => jarn.apps.isTerminalTarget(name, bundle),
  })
  const deliveryTable = createDeliveryTable()
  return {
    ...cancel,
    ...pointer,
    ...createTargetedPointer({ ...helper, perform: routes.perform, axControlAllowed }),
    ...keys,
    ...typing,
    runAx: routes.runAx,
    synthInputHot: routes.synthInputHot,
    lastSynthInputAt: routes.lastSynthInputAt,
    deliveryTable,
    persistDeliveryTables: ({ path }: { path: string }) =>
      deliveryTable.attach(createDeliveryPersistence(path)),
  }
}

export function installInput(jarn: Jarn): void {
  jarn.input = createInput(jarn)
  const { userData } = jarn.platform.application.paths
  jarn.input.persistDeliveryTables({ path: join(userData, 'input-delivery.json') })
}
