import type { Jarn } from '../../jarn.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../storage/privacy-gate.ts'
import type { RunningApp } from '../focus/running-apps.ts'
import { createDesktopObserver } from './desktop-observer.ts'
import { createDesktopWindows } from './desktop-windows.ts'

export type Windows = ReturnType<typeof createWindows>

function createWindows(jarn: Jarn) {
  const { platform, helper, setup, tasks } = jarn
  const { os, screen } = platform
  const gates = { axControlAllowed, screenCaptureAllowed }
  return {
    ...createDesktopWindows({
      ...helper,
      ...gates,
      os,
      screen,
      isLiveSetupActive: () => setup.state().active,
      isDeskDisplayId: tasks.isDeskDisplayId,
      runningAppsDetailed: (): Promise<RunningApp[]> => jarn.apps.runningAppsDetailed(),
    }),
    ...createDesktopObserver({ ...helper, ...gates, os }),
  }
}

export function installWindows(jarn: Jarn): void {
  jarn.windows = createWindows(jarn)
  jarn.windows.installWorkspaceGeometry()
  jarn.platform.application.on('will-quit', jarn.windows.stopDesktopObserver)
}
