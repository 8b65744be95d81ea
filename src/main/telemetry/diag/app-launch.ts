import type { Platform } from '../../../platform/platform.ts'
import { emitDiag } from '../../../shared/diag/diag.ts'

/** A display whose menu bar is at least this high has the camera in it. */
const NOTCH_BAR_MIN_PX = 32

type LaunchFacts = Pick<Platform, 'application' | 'os' | 'screen'>

function displayFacts({ os, screen }: LaunchFacts): { displays: number; hasNotch: boolean } {
  try {
    const displays = screen.displays().length
    const { builtIn, bounds, workArea } = screen.primaryDisplay()
    return {
      displays,
      hasNotch: os.name === 'darwin' && builtIn && workArea.y - bounds.y >= NOTCH_BAR_MIN_PX,
    }
  } catch {
    return { displays: 0, hasNotch: false }
  }
}

/** Logs the application and system facts once the application is ready. */
export async function logAppLaunch(facts: LaunchFacts): Promise<void> {
  const { application, os } = facts
  try {
    if (!application.isReady()) await application.whenReady()
  } catch {
    return
  }
  emitDiag('app.launch', {
    version: application.version,
    build: application.packaged ? 'packaged' : 'dev',
    os: `${os.name} ${os.version}`.trim(),
    ...displayFacts(facts),
  })
}
