import type { SystemName } from '../../platform/operating-system.ts'
import { isPageAddress } from '../../platform/page-scheme.ts'
import type { Page } from '../../platform/pages.ts'
import type { PermissionStatus } from '../../shared/ipc/permissions.ts'

const CARD_INTERVAL_MS = 30_000

interface MicDeniedNoteDeps {
  system: SystemName
  packaged: boolean
  status(): string
  track(event: string, properties: Record<string, unknown>): void
  /** Shows the microphone's permission card. */
  surfaceCard(): void
  now?(): number
}

/** `from` says where the refusal happened: "request" for a page's own request. */
type MicDeniedNote = (permission: string, from: string) => void

/** Records refusals: a log line and an event for each new status, and a rate-limited card. */
export function createMicDeniedNote(deps: MicDeniedNoteDeps): MicDeniedNote {
  const { system, packaged, status, track, surfaceCard, now = Date.now } = deps
  let lastStatus = ''
  let lastCardAt = 0
  return (permission, from) => {
    const osStatus = status()
    if (osStatus !== lastStatus) {
      lastStatus = osStatus
      console.warn(
        `[jarn-desktop] mic DENIED at the app layer (${from}, ${permission}, status "${osStatus}", ${system}): the page's audio capture will be refused; no OS prompt was raised`,
      )
      if (osStatus !== 'not-determined') {
        track('mic_permission_denied', { os_status: osStatus, permission, from, packaged, platform: system })
      }
    }
    if (from !== 'request' || now() - lastCardAt < CARD_INTERVAL_MS) return
    lastCardAt = now()
    surfaceCard()
  }
}

/** Whether the address is one of the application's own pages. */
export function isOwnAppPage(url: string, devRendererUrl: string | null): boolean {
  if (isPageAddress(url)) return true
  return devRendererUrl !== null && URL.parse(url)?.origin === new URL(devRendererUrl).origin
}

/** A page must not raise the one-time macOS prompt. Other systems have none, so there only a refusal counts. */
export function microphoneAllowed(system: SystemName, status: PermissionStatus): boolean {
  return system === 'darwin' ? status === 'granted' : status !== 'denied' && status !== 'restricted'
}

interface MediaPermissionDeps {
  /** Whether the permission is one to capture sound or pictures. */
  isMedia(permission: string): boolean
  owns(page: Page): boolean
  allow(permission: string): boolean
  noteDenied: MicDeniedNote
  pendingMicPrompt(): Promise<boolean> | null
}

/** Decides pages' permission requests. A request made while the system's prompt is open waits for the answer. */
export function createMediaPermissionRequestHandler(deps: MediaPermissionDeps) {
  return async (page: Page, permission: string, answer: (granted: boolean) => void): Promise<void> => {
    if (!deps.owns(page)) return answer(false)
    const media = deps.isMedia(permission)
    const prompt = media ? deps.pendingMicPrompt() : null
    const promptAnswer = await prompt?.catch(() => undefined)
    const granted = deps.allow(permission)
    answer(granted)
    // A user who has just declined gets no card.
    if (media && !granted && promptAnswer !== false) deps.noteDenied(permission, 'request')
  }
}
