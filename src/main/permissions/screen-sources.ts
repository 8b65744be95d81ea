import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { Screen } from '../../platform/screen.ts'
import { settledWithin } from '../../shared/util/settled-within.ts'

const SCREEN_REQUEST_TIMEOUT_MS = 3000

interface ScreenSourcesDeps {
  os: Pick<OperatingSystem, 'name'>
  screen: Pick<Screen, 'capture'>
  invalidatePermCache(): void
}

interface ScreenPermissionAnswer {
  /** Never "denied": no sources may also mean that the prompt is still on screen. */
  status: 'granted' | 'unknown'
  via: 'already' | 'capture'
}

/** Lists the capturable screens without taking a picture. */
export function createScreenSources({ os, screen, invalidatePermCache }: ScreenSourcesDeps) {
  let request: Promise<ScreenPermissionAnswer> | undefined

  async function screensAvailable(timeoutMs: number): Promise<boolean> {
    const list = async () => screen.capture({ width: 0, height: 0 })
    return (await settledWithin(list(), timeoutMs, [])).length > 0
  }

  async function askByCapture(): Promise<ScreenPermissionAnswer> {
    const available = await screensAvailable(SCREEN_REQUEST_TIMEOUT_MS)
    invalidatePermCache()
    return { status: available ? 'granted' : 'unknown', via: 'capture' }
  }

  return {
    screensAvailable,
    /** On a Mac the first capture of an application raises the system's prompt. */
    requestScreenPermission(): Promise<ScreenPermissionAnswer> {
      if (os.name !== 'darwin') return Promise.resolve({ status: 'granted', via: 'already' })
      request ??= askByCapture().finally(() => {
        request = undefined
      })
      return request
    },
  }
}
