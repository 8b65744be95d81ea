import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import type { FrontApps } from '../../../desktop/focus/frontmost.ts'
import { isSystemAgentApp } from '../../../desktop/focus/system-agents.ts'

const WIDTH_MIN = 200
const HEIGHT_MIN = 150

export interface UserAppDeps
  extends Pick<FrontApps, 'getFrontmostAppInfo' | 'getLastUserFrontmostApp' | 'userAppsByRecency'> {
  isJarnApp(name: string, bundle: string): boolean
}

interface AppName {
  name: string
  bundle: string
}

/** The application in front, or the latest before it while that is Jarn itself. */
export async function findUserApp(apps: UserAppDeps, front: AppName | null): Promise<AppName | null> {
  if (front && !apps.isJarnApp(front.name, front.bundle)) return front
  const last = apps.getLastUserFrontmostApp()
  if (last) return last
  const [latest] = await apps.userAppsByRecency().catch(() => [])
  return latest ? { name: latest, bundle: '' } : null
}

/** The front window of the user's application, else the front-most of all. `windows` begins with the front. */
export function pickUserWindow(
  windows: readonly DesktopWindow[],
  app: AppName | null,
  isJarnApp: UserAppDeps['isJarnApp'],
): DesktopWindow | undefined {
  const fit = windows.filter(({ app: name, bundle = '', onScreen, overlay, w, h }) => {
    const isLarge = w >= WIDTH_MIN && h >= HEIGHT_MIN
    return onScreen && !overlay && isLarge && !isJarnApp(name, bundle) && !isSystemAgentApp(name, bundle)
  })
  const isOfApp = (window: DesktopWindow) =>
    app !== null && (window.app === app.name || (app.bundle !== '' && window.bundle === app.bundle))
  return fit.find(isOfApp) ?? fit[0]
}
