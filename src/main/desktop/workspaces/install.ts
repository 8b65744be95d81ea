import type { Jarn } from '../../jarn.ts'
import { openKeyValueStore } from '../../storage/key-value-store.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { createCurrentDisplays } from './current-displays.ts'
import { createWindowPicker, type WindowPicker } from './picker/window-picker.ts'
import { installWorkspaceReconnectOffer } from './reconnect-offer.ts'
import { createWorkspaces, type Workspaces } from './workspaces.ts'
import { registerWorkspacesIpc } from './workspaces-ipc.ts'

export type WorkspaceServices = Workspaces & WindowPicker

export function installWorkspaces(jarn: Jarn): void {
  const { platform, apps, helper, overlay, surfaces, tasks, windows } = jarn
  const { messages, os, screen } = platform
  const currentDisplayIdentities = createCurrentDisplays(screen, windows)
  const workspaces = createWorkspaces({
    ...windows,
    currentDisplayIdentities,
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
    currentDisplayIdentities,
    os,
    messages,
    screen,
    isJarnApp: apps.isJarnApp,
  })
  jarn.workspaces = { ...workspaces, ...picker }
  registerWorkspacesIpc(messages, { ...windows, ...picker, workspaces })
  installWorkspaceReconnectOffer({
    ...workspaces,
    currentDisplayIdentities,
    screen,
    isDeskDisplayId: tasks.isDeskDisplayId,
    getWindow: surfaces.getCharacterWindow,
  })
}
