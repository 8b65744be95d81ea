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
import { createPointer } from './pointer.ts'
import { createTargetedPointer } from './targeted-pointer.ts'
import { createTyping } from './typing.ts'
import { createWindowSnap } from './window-snap.ts'

export type Input = ReturnType<typeof createInput>

/** The hands: one set for the whole process, so that one stop ends whatever they are at. */
function createInput(jarn: Jarn) {
  const { platform, helper } = jarn
  const { application, clipboard, os, screen } = platform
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
  })
  return {
    ...cancel,
    ...pointer,
    ...createTargetedPointer({ ...helper, perform: routes.perform, axControlAllowed }),
    ...keys,
    ...typing,
    synthInputHot: routes.synthInputHot,
    lastSynthInputAt: routes.lastSynthInputAt,
    deliveryTable: createDeliveryTable({
      persistence: createDeliveryPersistence(join(application.paths.userData, 'input-delivery.json')),
    }),
  }
}

export function installInput(jarn: Jarn): void {
  jarn.input = createInput(jarn)
}
