import { noteSignedIn, signedInSync } from '../ipc/boot-snapshot.ts'

/** Whether summoning Jarn opens the sign-in card first. The setup has its own sign-in. */
export function signedOutOwnsPress(setupActive: boolean): boolean {
  return signedInSync() === false && !setupActive
}

export interface OpenSignInDeps {
  /** Whether the first-run setup is under way. */
  setupActive(): boolean
  notchAvailable(): boolean
  showNotchSignIn(): void
  openOnboardingWindow(step: number): void
}

/** Returns the function that opens the sign-in: a card in the island, or else the setup window. */
export function createOpenSignIn({
  setupActive,
  notchAvailable,
  showNotchSignIn,
  openOnboardingWindow,
}: OpenSignInDeps) {
  return function openSignIn(why: string): 'notch' | 'onboarding' {
    try {
      if (!setupActive() && notchAvailable()) {
        noteSignedIn(false)
        showNotchSignIn()
        console.log(`[jarn-desktop] sign in (${why}): the notch sign-in card`)
        return 'notch'
      }
    } catch {
      // The setup window is the fallback.
    }
    console.log(`[jarn-desktop] sign in (${why}): the setup window`)
    openOnboardingWindow(0)
    return 'onboarding'
  }
}

/** Makes a burst of calls prompt only once. */
const SIGNED_OUT_GATE_MS = 5 * 60_000

interface SignedOutGateDeps {
  open(why: string): unknown
  now?(): number
  windowMs?: number
  log?(line: string): void
}

/** For backend calls that find the user signed out: opens the sign-in, rate-limited, and returns true when it did. */
export function createSignedOutGate({
  open,
  now = Date.now,
  windowMs = SIGNED_OUT_GATE_MS,
  log,
}: SignedOutGateDeps) {
  let openedAt: number | undefined
  return (why: string): boolean => {
    if (openedAt !== undefined && now() - openedAt < windowMs) return false
    openedAt = now()
    log?.(`[jarn-auth] signed out at an edge call (${why}): opening the sign-in card`)
    try {
      open(why)
      return true
    } catch {
      openedAt = undefined
      return false
    }
  }
}
