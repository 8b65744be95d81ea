import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { USER_PAGES } from '../ipc/own-pages.ts'
import { reportError } from '../logging/error-reports.ts'
import type { PermissionServices } from '../permissions/permissions.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'

interface MicrophoneFailureDeps {
  platform: Pick<Platform, 'application' | 'messages' | 'os'>
  permissions: Pick<
    PermissionServices,
    'micStatusToken' | 'surfaceMicPermissionCard' | 'surfaceMicStaleGrantCard'
  >
}

/** Validates the error name from a page, because it is sent in reports. */
const ERROR_NAME = /^[A-Za-z]{0,64}$/

const NO_DEVICE = ['NotFoundError', 'DevicesNotFoundError']
/** One press of the keys can open the microphone several times. The notice is on screen for about as long. */
const NOTICE_INTERVAL_MS = 5000

/** Handles a page's report that the microphone did not open, and offers the user a fix. */
export function registerMicrophoneFailures({ platform, permissions }: MicrophoneFailureDeps): void {
  const { application, messages, os } = platform
  let noticedAt = Number.NEGATIVE_INFINITY

  function tellOfMissingDevice(): void {
    if (performance.now() - noticedAt < NOTICE_INTERVAL_MS) return
    noticedAt = performance.now()
    postIslandNotice('No microphone found. Connect one and try again.')
  }

  registerDomainOp(
    messages,
    IPC_DOMAIN.permissions,
    'jarn:mic:failed',
    { callers: USER_PAGES },
    (_event, code) => {
      const errName = typeof code === 'string' && ERROR_NAME.test(code) ? code : 'unknown'
      const osStatus = permissions.micStatusToken()
      const report = (message: string, where: string) =>
        reportError(message, { where, data: { osStatus, errName, packaged: application.packaged } })

      // As on a Mac without a microphone, or with its lid closed: neither a permission nor a restart helps.
      if (osStatus === 'granted' && NO_DEVICE.includes(errName)) {
        console.warn(`[jarn-desktop] mic capture FAILED (${errName}) — no microphone is connected.`)
        report('microphone capture failed without an input device', 'mic.no_device')
        tellOfMissingDevice()
        return { ok: true, surfaced: true }
      }
      if (osStatus === 'granted' && os.name === 'win32') {
        console.warn(
          `[jarn-desktop] mic capture FAILED while Windows reports microphone consent "granted" (${errName}) — this is a DEVICE failure (no input device, or another app holds it exclusively), not a permission one.`,
        )
        report(
          'microphone capture failed while Windows reports consent granted',
          'mic.capture_failed_device_win32',
        )
        return { ok: true, surfaced: false }
      }
      if (osStatus === 'granted') {
        console.warn(
          `[jarn-desktop] mic capture FAILED while macOS reports "granted" (${errName}) — the grant landed after this process started. Offering Quit & Reopen.`,
        )
        report(
          'microphone capture failed while macOS reports the grant as granted',
          'mic.capture_failed_despite_grant',
        )
        return { ok: true, surfaced: permissions.surfaceMicStaleGrantCard() }
      }
      console.warn(`[jarn-desktop] mic capture FAILED (${errName}) — OS microphone status is "${osStatus}".`)
      report('microphone capture failed in the renderer', 'mic.capture_failed')
      return { ok: true, surfaced: permissions.surfaceMicPermissionCard() }
    },
  )
}
