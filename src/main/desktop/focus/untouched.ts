import { isUntouchedFor, type UserIdle } from './user-idle.ts'

/** The release of the last key may follow this much later. */
const LAST_KEY_MS = 500
const SECOND_MS = 1000

interface UntouchedDeps {
  userIdle: UserIdle
  /** When Jarn last sent input, or brought something forward. */
  lastActAt(): number
  userFrontApp(): Promise<{ name: string }>
}

/**
 * Remembers the current moment. The returned function resolves to whether neither the user nor Jarn has pressed anything
 * since, or brought another application forward.
 */
export function watchUntouched({ userIdle, lastActAt, userFrontApp }: UntouchedDeps) {
  const since = Date.now()
  const nameOfFront = () =>
    userFrontApp().then(
      ({ name }) => name,
      () => undefined,
    )
  const before = nameOfFront()
  function isUntouched(): boolean {
    const { source, idleMs } = userIdle()
    // The system tells whole seconds, so the last input may be up to a second older.
    const idle = { source, idleMs: source === 'os' ? idleMs + SECOND_MS : idleMs }
    return lastActAt() <= since && isUntouchedFor(idle, Date.now() - since - LAST_KEY_MS)
  }
  return async (): Promise<boolean> => {
    if (!isUntouched()) return false
    const [name, now] = await Promise.all([before, nameOfFront()])
    return name !== undefined && name === now && isUntouched()
  }
}
