import type { Jarn } from '../../jarn.ts'
import { openKeyValueStore } from '../../storage/key-value-store.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { createWindowPicker } from './picker/window-picker.ts'
import { installWorkspaceReconnectOffer } from './reconnect-offer.ts'
import { createWorkspaces } from './workspaces.ts'
import { registerWorkspacesIpc } from './workspaces-ipc.ts'

export function installWorkspaces(jarn: Jarn): void {
  const { platform, apps, helper, overlay, surfaces, tasks, windows } = jarn
  const { messages, os, screen } = platform
  const workspaces = createWorkspaces({
    ...windows,
    store: openKeyValueStore('workspaces'),
    runningAppsDetailed: apps.runningAppsDetailed,
    openBrowserTabs: apps.openBrowserTabs,
    isJarnApp: apps.isJarnApp,
    getActiveWorkContext: tasks.getActiveWorkContext,
    windowGeometryAvailable: () => helper.axBinaryPath() !== null && axControlAllowed(),
  })
  const picker = createWindowPicker({
    ...windows,
    ...overlay,
    os,
    messages,
    screen,
    isJarnApp: apps.isJarnApp,
  })
  registerWorkspacesIpc(messages, { ...windows, ...picker, workspaces })
  installWorkspaceReconnectOffer({
    ...workspaces,
    ...windows,
    screen,
    isDeskDisplayId: tasks.isDeskDisplayId,
    getWindow: surfaces.getCharacterWindow,
  })
}
