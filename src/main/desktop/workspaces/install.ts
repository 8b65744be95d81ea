/*
 * Wires the workspace feature to the platform and to the other desktop services. Workspaces and
 * the window picker are built at once from the services passed in, and share one reader of the
 * connected displays. The message handlers and the reconnect offer follow only when the lifecycle
 * starts, and they use those same objects. The caller gets both sets of methods as one object.
 */
import type { Platform } from '../../../platform/platform.ts'
import { perAccount } from '../../lifecycle/kept.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Storage } from '../../storage/install.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import type { Apps } from '../apps/install.ts'
import type { Helper } from '../helper/install.ts'
import type { Windows } from '../windows/install.ts'
import type { CaptureDeps } from './capture.ts'
import { createCurrentDisplays } from './current-displays.ts'
import { createWindowPicker, type WindowPicker } from './picker/window-picker.ts'
import { publicTabs } from './public-tabs.ts'
import { installWorkspaceReconnectOffer } from './reconnect-offer.ts'
import { createWorkspaces, type Workspaces } from './workspaces.ts'
import { registerWorkspacesIpc } from './workspaces-ipc.ts'

interface WorkspacesDeps {
  platform: Platform
  lifecycle: Lifecycle
  storage: Storage
  surfaces: Surfaces
  helper: Helper
  windows: Windows
  apps: Apps
  terminals: Pick<CaptureDeps, 'getActiveWorkContext'>
  desk: { isDeskDisplayId(id: number): boolean }
}

export type WorkspaceServices = Workspaces & WindowPicker

/** Saved sets of applications, tabs and window positions. */
export function installWorkspaces(deps: WorkspacesDeps): WorkspaceServices {
  const { platform, lifecycle, storage, surfaces, helper, windows, apps, terminals, desk } = deps
  const { messages, os, screen } = platform
  // Workspaces, picker and reconnect offer all use this reader, which falls back to the system's
  // displays when the helper fails.
  const currentDisplayIdentities = createCurrentDisplays(screen, windows)
  const workspaces = createWorkspaces({
    store: perAccount(lifecycle.keepApart('workspaces'), storage.openStore),
    currentDisplayIdentities,
    listWindowFrames: windows.listWindowFrames,
    applyWindowFrame: windows.applyWindowFrame,
    unminimizeWindowFrame: windows.unminimizeWindowFrame,
    leaveFullscreen: windows.leaveFullscreen,
    // The kept list lacks an application that the user has just opened.
    runningAppsDetailed: () => apps.runningAppsDetailed({ fresh: true }),
    // The tabs are handed on only after publicTabs has seen them together with the inventory. If
    // either reading rejects, this rejects too, and a save then goes on without tabs.
    async openBrowserTabs() {
      const [open, inventory] = await Promise.all([apps.openBrowserTabs(), apps.desktopInventory()])
      return publicTabs(open, inventory)
    },
    isJarnApp: apps.isJarnApp,
    getActiveWorkContext: terminals.getActiveWorkContext,
    // Evaluated on each call, so a helper or a permission that appears or goes away later is
    // noticed without a new installation.
    windowGeometryAvailable: () => helper.axBinaryPath() !== null && axControlAllowed(),
  })
  const picker = createWindowPicker({
    os,
    messages,
    screen,
    currentDisplayIdentities,
    listWindows: windows.listWindows,
    isJarnApp: apps.isJarnApp,
    ensureOverlayWindow: surfaces.overlays.ensureOverlayWindow,
    createPickOverlayWindow: surfaces.overlays.createPickOverlayWindow,
    waitForSurface: surfaces.overlays.waitForSurface,
    // The picker calls this only for overlays it had created for a run; the shared guide overlay
    // stays.
    destroyExtraOverlay: (window) => window.destroy(),
  })

  lifecycle.onStart('workspaces', () => {
    registerWorkspacesIpc(messages, {
      workspaces,
      runWorkspacePicker: picker.runWorkspacePicker,
      leaveFullscreen: windows.leaveFullscreen,
      visibleWindowCounts: windows.visibleWindowCounts,
    })
    // Gets the methods of the workspaces built above, so the offer and the message handlers work
    // on the same saved list.
    installWorkspaceReconnectOffer({
      screen,
      currentDisplayIdentities,
      listWorkspaces: workspaces.listWorkspaces,
      lastRestoredWorkspace: workspaces.lastRestoredWorkspace,
      isDeskDisplayId: desk.isDeskDisplayId,
      getWindow: surfaces.getCharacterWindow,
    })
  })
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { ...workspaces, ...picker }
}
