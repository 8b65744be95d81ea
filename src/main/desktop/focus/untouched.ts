import type { UserIdleReading } from '../../../shared/ipc/registry.ts'
import type { PressIdle } from './press-idle.ts'
import { isUntouchedFor, type UserIdle } from './user-idle.ts'

/** The release of the last key may follow this much later. */
const LAST_KEY_MS = 500
const SECOND_MS = 1000

interface UntouchedDeps {
  userIdle: UserIdle
  pressIdle: PressIdle
  /** When Jarn last sent input, or brought something forward. */
  lastActAt(): number
  userFrontApp(): Promise<{ name: string }>
}

/**
 * Remembers the current moment. The returned function resolves to whether neither the user nor Jarn has pressed anything
 * since, or brought another application forward.
 */
export function watchUntouched({ userIdle, pressIdle, lastActAt, userFrontApp }: UntouchedDeps) {
  const since = Date.now()
  const nameOfFront = () =>
    userFrontApp().then(
      ({ name }) => name,
      () => undefined,
    )
  const before = nameOfFront()

  function isUntouchedBy({ source, idleMs }: UserIdleReading): boolean {
    // The system tells whole seconds, so the last input may be up to a second older.
    const idle = { source, idleMs: source === 'os' ? idleMs + SECOND_MS : idleMs }
    return lastActAt() <= since && isUntouchedFor(idle, Date.now() - since - LAST_KEY_MS)
  }

  async function isUntouched(): Promise<boolean> {
    const idle = userIdle()
    if (isUntouchedBy(idle)) return true
    if (idle.source !== 'os' || lastActAt() > since) return false
    // The user may only have moved the pointer. In whole seconds, the words typed right after the ask still count as
    // meant for Jarn.
    const idleMs = await pressIdle()
    if (idleMs === undefined) return false
    return isUntouchedBy({ source: 'os', idleMs: Math.floor(idleMs / SECOND_MS) * SECOND_MS })
  }

  return async (): Promise<boolean> => {
    if (!(await isUntouched())) return false
    const [name, now] = await Promise.all([before, nameOfFront()])
    return name !== undefined && name === now && (await isUntouched())
  }
}
