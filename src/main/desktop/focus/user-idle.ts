import type { UserIdleReading } from '../../../shared/ipc/registry.ts'

/** Input within this time means that the user is active. */
export const USER_QUIET_MS = 2000
/** The idle time that is reported before any input was seen. */
const IDLE_SINCE_START_MS = 60 * 60_000
const SECOND_MS = 1000

interface UserIdleDeps {
  /** What the input tap has seen, which tells the user's input from Jarn's. Null where there is none. */
  tap(): { inputAvailable: boolean; lastInputAt: number } | null
  /** The system's whole seconds since the last input, Jarn's own included. */
  systemIdleSeconds(): number
  /** When Jarn last sent input; 0 before the first. */
  lastSynthInputAt(): number
  now?(): number
}

export type UserIdle = () => UserIdleReading

/** Returns the reader of the time since the user's last input. */
export function createUserIdle({
  tap,
  systemIdleSeconds,
  lastSynthInputAt,
  now = Date.now,
}: UserIdleDeps): UserIdle {
  let lastUserInputAt = 0
  const reading = (source: 'tap' | 'os', lastInputAt: number): UserIdleReading => ({
    source,
    idleMs: lastInputAt > 0 ? Math.max(0, now() - lastInputAt) : IDLE_SINCE_START_MS,
  })

  return () => {
    const front = tap()
    if (front?.inputAvailable) return reading('tap', front.lastInputAt)
    const seconds = systemIdleSeconds()
    if (!Number.isFinite(seconds) || seconds < 0) return { source: 'none', idleMs: -1 }
    // The last input is up to a second older than the system says. It is the user's if even then Jarn's was earlier.
    const latest = now() - seconds * SECOND_MS
    if (latest - SECOND_MS > lastSynthInputAt()) lastUserInputAt = latest
    return reading('os', lastUserInputAt)
  }
}

const isKnown = ({ source, idleMs }: UserIdleReading) => source !== 'none' && idleMs >= 0

/** Whether a person is using the computer now. */
export const isUserActive = (idle: UserIdleReading): boolean => isKnown(idle) && idle.idleMs < USER_QUIET_MS

/** Whether a person is using the computer now, with input that is certainly later than this time. */
export function isUserActiveSince({ source, idleMs }: UserIdleReading, time: number): boolean {
  // The last input is up to a second older than the system says.
  const longest = source === 'os' ? idleMs + SECOND_MS : idleMs
  return isUserActive({ source, idleMs: longest }) && Date.now() - longest > time
}

/** Whether there has been no user input for longer than this. */
export const isUntouchedFor = (idle: UserIdleReading, ms: number): boolean =>
  isKnown(idle) && idle.idleMs > Math.max(0, ms)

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
