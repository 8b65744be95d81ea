import type { UserIdleReading } from '../../../shared/ipc/registry.ts'

/** Input within this time means that the user is active. */
export const USER_QUIET_MS = 2000
/** The idle time that is reported before any input was seen. */
const IDLE_SINCE_TAP_START_MS = 60 * 60_000

/** Returns the idle time from the input tap, or else from the system, which also counts Jarn's own input. */
export function userInputIdleFrom(
  front: { inputAvailable: boolean; lastInputAt: number } | null,
  osIdleSeconds: number | null,
  now: number,
): UserIdleReading {
  if (front?.inputAvailable) {
    const { lastInputAt } = front
    const heard = Number.isFinite(lastInputAt) && lastInputAt > 0
    return { source: 'tap', idleMs: heard ? Math.max(0, now - lastInputAt) : IDLE_SINCE_TAP_START_MS }
  }
  if (osIdleSeconds !== null && Number.isFinite(osIdleSeconds) && osIdleSeconds >= 0)
    return { source: 'os', idleMs: osIdleSeconds * 1000 }
  return { source: 'none', idleMs: -1 }
}

const isTapReading = ({ source, idleMs }: UserIdleReading) =>
  source === 'tap' && Number.isFinite(idleMs) && idleMs >= 0

/** Whether a person is using the computer now. Only the tap can distinguish their input from Jarn's. */
export const isUserActive = (idle: UserIdleReading): boolean =>
  isTapReading(idle) && idle.idleMs < USER_QUIET_MS

/** Whether there has been no user input for longer than this. */
export const isUntouchedFor = (idle: UserIdleReading, ms: number): boolean =>
  isTapReading(idle) && idle.idleMs > Math.max(0, ms)

/** Returns the front application's name when the run's own action, not the user, brought it forward. */
export function selfCausedFrontChange({
  front,
  isJarn,
  expected = '',
  idle,
  sinceActionMs,
}: {
  front: string
  isJarn: boolean
  /** The front that the run waits for. */
  expected?: string | undefined
  idle: UserIdleReading
  sinceActionMs: number
}): string | null {
  if (!front.trim() || isJarn || expected.trim()) return null
  return isUntouchedFor(idle, sinceActionMs) ? front : null
}
