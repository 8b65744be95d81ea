import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { UserIdleReading } from '../../../shared/ipc/registry.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { isUserActiveSince } from './user-idle.ts'

const TIMEOUT_MS = 1000
/** Words that the user types within this time after an ask are meant for Jarn. */
const STILL_FOR_JARN_MS = 1000

/**
 * Resolves to the milliseconds since the user or Jarn last pressed a key or a button. The system's idle time counts the
 * wheel and moves of the pointer, too. Undefined when the helper doesn't answer, and on Windows, which can't tell them apart.
 */
export type PressIdle = () => Promise<number | undefined>

export function createPressIdle(os: Pick<OperatingSystem, 'name'>, runHelper: RunHelper): PressIdle {
  return async function pressIdle() {
    if (os.name !== 'darwin') return undefined
    const { stdout } = await runHelper(['lastinput'], { timeout: TIMEOUT_MS }).catch(() => ({ stdout: '' }))
    const reply = asObject(parseJson(stdout))
    return reply?.ok === true && typeof reply.idleMs === 'number' ? reply.idleMs : undefined
  }
}

/** Whether the user is typing or clicking now, and not only since before the ask that was sent at this time. */
export async function isPressingSince(
  askedAt: number,
  idle: UserIdleReading,
  pressIdle: PressIdle,
): Promise<boolean> {
  if (!isUserActiveSince(idle, askedAt)) return false
  // The input tap reports no moves.
  const idleMs = idle.source === 'os' ? await pressIdle() : undefined
  return idleMs === undefined || isUserActiveSince({ source: 'tap', idleMs }, askedAt + STILL_FOR_JARN_MS)
}
