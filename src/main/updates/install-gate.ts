import type { UpdaterState } from '../../shared/ipc/updates.ts'
import type { UpdateStatus } from './status.ts'

export const BACKGROUND_DEFER_MAX_MS = 2 * 60 * 60_000
export const QUEUED_INSTALL_IDLE_MS = 15_000
export const BANNER_IDLE_MS = 30_000
/** A new user is not interrupted during the first session. */
export const FIRST_SESSION_BANNER_IDLE_MS = 5 * 60_000

export type InstallBlocker = 'task' | 'push_to_talk' | 'onboarding' | 'first_run' | 'background'

/** What the user may be busy with. A probe that fails holds the update. */
export interface GateProbes {
  taskRunning?(): boolean
  pttHeld?(): boolean
  onboardingOpen?(): boolean
  onboardingDone?(): Promise<boolean>
  backgroundBusy?(): boolean
}

interface InstallGateDeps {
  status: UpdateStatus
  gate: GateProbes
  /** Seconds since the last keyboard or pointer input. */
  idleSeconds(): number
  firstSession: boolean
  installNow(why: string): unknown
  showBanner(): void
}

export type InstallGate = ReturnType<typeof createInstallGate>

function isBusy(probe: (() => boolean) | undefined): boolean {
  try {
    return probe?.() === true
  } catch {
    return true
  }
}

function hasNews({ phase, failure, manual }: UpdaterState): boolean {
  if (phase === 'error') return failure !== undefined
  return phase === 'downloaded' || ((phase === 'available' || phase === 'needed') && manual === true)
}

/** Holds updates and their banner back while the user is busy. */
export function createInstallGate(deps: InstallGateDeps) {
  const { status, gate, firstSession } = deps
  let ticking = false
  let lastBlocker: InstallBlocker | undefined
  let lastBlockedAt = 0
  let backgroundSince: number | undefined

  /** Returns why the update must wait. Background work does not block a press on the banner. */
  async function installBlocker({ click = false, now = Date.now() } = {}): Promise<InstallBlocker | null> {
    if (isBusy(gate.taskRunning)) return 'task'
    if (isBusy(gate.pttHeld)) return 'push_to_talk'
    if (isBusy(gate.onboardingOpen)) return 'onboarding'
    try {
      if (gate.onboardingDone && (await gate.onboardingDone()) !== true) return 'first_run'
    } catch {
      return 'first_run'
    }
    if (click) return null
    const isOwed =
      status.bannerPending || status.state.installQueued === true || status.state.phase === 'downloaded'
    const isHeld = isBusy(gate.backgroundBusy)
    if (!isHeld || !isOwed) {
      backgroundSince = undefined
      return isHeld ? 'background' : null
    }
    backgroundSince ??= now
    return now - backgroundSince < BACKGROUND_DEFER_MAX_MS ? 'background' : null
  }

  /** Background work has its own limit. Any other blocker was user activity and does not count as idle time. */
  const idleFor = (ms: number, now: number) => deps.idleSeconds() * 1000 >= ms && now - lastBlockedAt >= ms

  async function tick(now: number): Promise<void> {
    const backgroundWork = isBusy(gate.backgroundBusy)
    if (backgroundWork !== status.state.backgroundWork) status.setState({ backgroundWork })

    const blocker = await installBlocker({ now })
    if (blocker) {
      if (blocker !== 'background') lastBlockedAt = now
      if (blocker !== lastBlocker) console.log(`[updater] holding the update: ${blocker}`)
      lastBlocker = blocker
      return
    }
    lastBlocker = undefined

    const { state } = status
    if (state.installQueued && state.phase === 'downloaded' && idleFor(QUEUED_INSTALL_IDLE_MS, now)) {
      deps.installNow('queued')
      return
    }
    const bannerIdleMs = firstSession ? FIRST_SESSION_BANNER_IDLE_MS : BANNER_IDLE_MS
    if (status.bannerPending && hasNews(state) && idleFor(bannerIdleMs, now)) {
      status.bannerPending = false
      if (!status.dismissed) deps.showBanner()
    }
  }

  return {
    installBlocker,
    /** To be called every few seconds. */
    async updaterGateTick(now = Date.now()): Promise<void> {
      if (ticking) return
      ticking = true
      try {
        await tick(now)
      } finally {
        ticking = false
      }
    },
  }
}
