import { isUntouchedFor, type UserIdle } from './user-idle.ts'

/** The release of the last key may follow a moment later, and the system tells the time of an input by the second. */
const LAST_KEY_MS = 1500

interface UntouchedDeps {
  userIdle: UserIdle
  /** When Jarn last sent input. */
  lastSynthInputAt(): number
  userFrontApp(): Promise<{ name: string }>
}

/**
 * Remembers the current moment. The returned function resolves to whether neither the user nor Jarn has pressed anything
 * since, or brought another application forward.
 */
export function watchUntouched({ userIdle, lastSynthInputAt, userFrontApp }: UntouchedDeps) {
  const since = Date.now()
  const nameOfFront = () =>
    userFrontApp().then(
      ({ name }) => name,
      () => undefined,
    )
  const before = nameOfFront()
  return async (): Promise<boolean> => {
    const isUntouched = () =>
      lastSynthInputAt() <= since && isUntouchedFor(userIdle(), Date.now() - since - LAST_KEY_MS)
    if (!isUntouched()) return false
    const [name, now] = await Promise.all([before, nameOfFront()])
    return name !== undefined && name === now && isUntouched()
  }
}
