import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { registerClipboardWrite, registerInputPreparation } from '../agent/host/input-ipc.ts'
import { InputReadiness } from '../desktop/accessibility/input-readiness.ts'
import { registerAppIcons } from '../desktop/apps/app-icons.ts'
import { registerInventoryIpc } from '../desktop/apps/inventory-ipc.ts'
import { registerFrontApp } from '../desktop/focus/front-app-ipc.ts'
import { userInputIdleFrom } from '../desktop/focus/user-idle.ts'
import { writeClipboardForUser } from '../desktop/input/user-copy.ts'
import { registerWindowLayoutIpc } from '../desktop/windows/window-layout-ipc.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { keepInvokeHandlers } from '../ipc/kept-handlers.ts'
import type { Jarn } from '../jarn.ts'
import { axControlAllowed, setPrivacyGate } from '../storage/privacy-gate.ts'
import { createTaskSurfaces } from '../surfaces/task-surfaces.ts'

/** What answers pages on behalf of the whole application; the areas that are still to come add their lines here. */
export function registerIpcHandlers(jarn: Jarn): void {
  const { platform, apps, windows, surfaces, perception } = jarn
  const { clipboard, images, messages, os, power } = platform
  registerAppIcons({ messages, os, fileIcon: images.fileIcon })
  registerDomainOp(messages, IPC_DOMAIN.settings, 'jarn:privacy:set', (_event, patch) =>
    setPrivacyGate(Object(patch)),
  )
  const readiness = new InputReadiness({
    allowed: axControlAllowed,
    frontReady: perception.frontReady,
    start: perception.startWarmUp,
  })
  registerInputPreparation({
    ...createTaskSurfaces(surfaces),
    ...perception,
    ...jarn.connectors,
    ...jarn.loop,
    messages,
    prepareInput: async (intent) => readiness.prepare(intent),
  })
  registerClipboardWrite({
    ...surfaces,
    messages,
    writeClipboardForUser: (text) => writeClipboardForUser(text, clipboard),
  })
  registerWindowLayoutIpc(messages, windows)
  registerInventoryIpc({
    ...windows,
    ...apps,
    ...perception,
    messages,
    os,
    installedApps: apps.installedAppsCached,
  })
  // What follows, the agent's tools can also ask without a page.
  jarn.keptHandlers = keepInvokeHandlers(messages)
  registerFrontApp({
    messages,
    power,
    apps,
    userInputIdle: (idle) => userInputIdleFrom(null, idle, Date.now()),
  })
}
