import type { Platform } from '../../../platform/platform.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../storage/privacy-gate.ts'
import type { RunningApp } from '../focus/running-apps.ts'
import type { Helper } from '../helper/install.ts'
import { createDesktopObserver } from './desktop-observer.ts'
import { createDesktopWindows } from './desktop-windows.ts'
import { registerWindowLayoutIpc } from './window-layout-ipc.ts'

interface WindowsDeps {
  platform: Platform
  lifecycle: Lifecycle
  helper: Helper
  setup: { state(): { active: boolean } }
  desk: { isDeskDisplayId(id: number): boolean }
  runningAppsDetailed(): Promise<RunningApp[]>
}

export type Windows = ReturnType<typeof installWindows>

/** Lists, moves and observes the windows of other applications. */
export function installWindows({
  platform,
  lifecycle,
  helper,
  setup,
  desk,
  runningAppsDetailed,
}: WindowsDeps) {
  const { messages, os, screen } = platform
  const { axBinaryPath, runHelper, runHelperOnce, trackHelperChild } = helper
  const common = { os, axBinaryPath, axControlAllowed, screenCaptureAllowed }
  const windows = createDesktopWindows({
    ...common,
    screen,
    runHelper,
    runHelperOnce,
    isLiveSetupActive: () => setup.state().active,
    isDeskDisplayId: desk.isDeskDisplayId,
    runningAppsDetailed,
  })
  const observer = createDesktopObserver({
    ...common,
    axBinaryPath: () => helper.helperFor('observe-server'),
    trackHelperChild,
  })

  lifecycle.onStart('windows', () => {
    windows.installWorkspaceGeometry()
    registerWindowLayoutIpc(messages, windows)
  })
  lifecycle.onCleanUp('will-quit', 'windows', observer.stopDesktopObserver)
  return { ...windows, ...observer }
}
