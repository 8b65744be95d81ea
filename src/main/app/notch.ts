import type { AppWindow } from '../../platform/windows.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { unlessDestroyed } from '../surfaces/unless-destroyed.ts'

export interface NotchDeps {
  track(event: string, properties: Record<string, unknown>): void
  /** Whether a signed-out user's press opens the sign-in card, given whether setup is running. */
  signedOutOwnsPress(setupActive: boolean): boolean
  setupActive(): boolean
  /** Brings the window of a running setup to the front. */
  bringSetupFront(): void
  /** Ends the hand-off to System Settings. Returns true when that restored the permission card. */
  resumePermissionCardAfterSettings(): boolean
  getIslandWindow(): AppWindow | null
  getCharacterWindow(): AppWindow | null
  /** Returns true when this revealed a hidden island. `force` marks a user gesture. */
  showIsland(options: { reason: string; force: boolean; takesKeyboard: boolean }): boolean
  /** Shows the island with the sign-in card. */
  showNotchSignIn(): void
  setIslandMode(mode: string): unknown
  getIslandRestingMode(): string
  whenIslandShown(run: () => void): void
  /** Notes which application to give the focus back to. */
  rememberFrontmostBeforeFocus(): Promise<unknown>
}

/** What asked for the island. */
export type NotchSource = 'tray_notch' | 'ptt_tap'

/** Returns the function that opens the island with the keyboard in its field. */
export function createOpenNotch(deps: NotchDeps) {
  const { island, voice } = IPC_DOMAIN
  const getIsland = () => unlessDestroyed(deps.getIslandWindow())

  return function openNotch(source: NotchSource = 'tray_notch'): void {
    deps.track('app_summoned', { source })
    // The setup lets users practise the keys, and keeps the island away meanwhile.
    if (source !== 'ptt_tap') deps.bringSetupFront()
    if (deps.signedOutOwnsPress(deps.setupActive())) {
      deps.showNotchSignIn()
      return
    }
    if (deps.resumePermissionCardAfterSettings()) return

    // A tap of the keys may be for a follow-up.
    emitDomainEvent(getIsland(), island, 'island:compose', source !== 'ptt_tap')
    const revealed = deps.showIsland({ reason: 'tray', force: true, takesKeyboard: true })
    emitDomainEvent(deps.getCharacterWindow(), voice, 'realtime:prewarm')
    if (!getIsland()) return
    if (revealed) deps.setIslandMode(deps.getIslandRestingMode())
    runSteps('opening the notch', deps.rememberFrontmostBeforeFocus)
    deps.whenIslandShown(() => {
      const window = getIsland()
      window?.focus()
      emitDomainEvent(window, island, 'island:expand')
    })
  }
}
