import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { Screen, ScreenSource } from '../../../../platform/screen.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { Size } from '../images/size.ts'

/** After a wake from sleep, macOS lists no screens for a moment although the permission is in place. */
const RETRY_DELAYS_MS = [150, 400, 900]

const STUCK_REASON =
  'macOS screen capture stopped responding. Jarn will keep retrying. If this does not clear, choose Recheck.'
const REFUSED_REASON =
  'Jarn could not access screen capture for this copy of the app. Review Screen Recording access, then choose Recheck.'
const missingReason = (countedApp: string) =>
  `To guide you on screen, allow ${countedApp} in System Settings → Privacy & Security → Screen Recording, then choose Recheck. You can still ask text and memory questions.`

/** What capturing needs of the permissions area. */
export interface ScreenPermissions {
  screenAccessStatus(): string
  refreshPermissionState(force?: boolean): Promise<{ screenRecording: string }>
  recoverTransientCaptureFailure(osGrant: string): Promise<boolean>
  noteScreenCaptureFailure(options: { transient: boolean }): void
  checkScreenAccess(place: string): boolean
  surfacePermissionCard(options: { scope?: readonly 'screen'[]; reason: string }): unknown
  surfaceScreenPendingRelaunchCard(): Promise<unknown>
}

export interface CaptureSourcesDeps {
  os: Pick<OperatingSystem, 'name'>
  screen: Screen
  permissions: ScreenPermissions
  screenCaptureAllowed(): boolean
  /** The app whose entry in the system's settings counts for Jarn. */
  countedApp(): string
  /** Keeps Jarn's own windows out of the picture. */
  withStealth<T>(capture: () => Promise<T>): Promise<T>
}

export function createCaptureSources({
  os,
  screen,
  permissions,
  screenCaptureAllowed,
  countedApp,
  withStealth,
}: CaptureSourcesDeps) {
  const showCard = (reason: string) => void permissions.surfacePermissionCard({ scope: ['screen'], reason })
  const reads = async (afresh: boolean) =>
    (await permissions.refreshPermissionState(afresh)).screenRecording === 'granted'
  /** Where the system already reports the grant, the last read may predate it. */
  const granted = async () =>
    (await reads(false)) || (permissions.screenAccessStatus() === 'granted' && reads(true))

  /** A capture that failed for a moment, as after a wake from sleep, counts as a missing grant until it is tried again. */
  async function capturePermissionReady(): Promise<boolean> {
    if (os.name !== 'darwin' || (await granted())) return true
    const recovered = await permissions.recoverTransientCaptureFailure(permissions.screenAccessStatus())
    return recovered && granted()
  }

  return {
    /** The card lists what the last check found missing, so a grant that was just withdrawn needs a new check. */
    askScreenAccess(): void {
      const show = () => showCard(missingReason(countedApp()))
      permissions.refreshPermissionState(true).then(show, show)
    },

    /** Asks the privacy gate, then the system. `offLine` is logged when the gate is closed. */
    async mayCapture(offLine: string): Promise<boolean> {
      if (!screenCaptureAllowed()) {
        console.log(`[jarn-desktop] ${offLine}`)
        return false
      }
      const isReady = await capturePermissionReady()
      if (!isReady) showCard(missingReason(countedApp()))
      return isReady
    },

    /** Like `mayCapture`, but never shows the user a card. */
    mayCaptureQuietly: async (): Promise<boolean> =>
      screenCaptureAllowed() && (await capturePermissionReady()),

    /** Captures every display at up to `size` physical pixels; empty on failure. */
    async captureSources(size: Size): Promise<ScreenSource[]> {
      const transient = os.name === 'darwin' && permissions.screenAccessStatus() === 'granted'
      const delays = transient ? RETRY_DELAYS_MS : []
      for (let retry = 0; ; retry++) {
        // The user can switch capture off during the wait before a retry, and during the capture.
        if (!screenCaptureAllowed()) return []
        let error = 'No screen sources available'
        try {
          const sources = await withStealth(() => screen.capture(size))
          if (!screenCaptureAllowed()) return []
          if (sources.length > 0 && retry > 0)
            console.log(`[jarn-desktop] Screen sources recovered on retry ${retry}`)
          if (sources.length > 0) return sources
        } catch (thrown) {
          error = messageOf(thrown)
        }
        const failed = `[jarn-desktop] Screen source enumeration failed (${error})`
        if (retry === delays.length) {
          console.warn(failed)
          permissions.noteScreenCaptureFailure({ transient })
          showCard(transient ? STUCK_REASON : REFUSED_REASON)
          return []
        }
        console.warn(`${failed}; grant is in place, retry ${retry + 1} of ${delays.length}`)
        await pause(delays[retry]!)
      }
    },
  }
}
