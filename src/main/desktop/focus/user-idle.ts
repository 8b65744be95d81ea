import type { UserIdleReading } from '../../../shared/ipc/registry.ts'

/** Who touched anything this recently is using the computer. */
export const USER_QUIET_MS = 2000
/** What counts as idle before anybody has touched anything. */
const IDLE_SINCE_TAP_START_MS = 60 * 60_000

/** How long nobody has touched anything: as the input tap tells it, or else the system, which also counts Jarn's own input. */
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

/** Whether a person is using the computer right now. Only the tap can tell them from Jarn. */
export const isUserActive = (idle: UserIdleReading): boolean =>
  isTapReading(idle) && idle.idleMs < USER_QUIET_MS

/** Whether nobody has touched anything for longer than this. */
export const isUntouchedFor = (idle: UserIdleReading, ms: number): boolean =>
  isTapReading(idle) && idle.idleMs > Math.max(0, ms)

/** The name of the front application when it was the run's own action, and no hand, that brought it there. */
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
