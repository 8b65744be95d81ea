import { pause } from '../../../shared/util/pause.ts'
import { isUntouchedFor, type UserIdle } from './user-idle.ts'

/** The release of the last key may follow this much later. */
const LAST_KEY_MS = 500
const SECOND_MS = 1000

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
    // The system tells the idle time in whole seconds. These tell a later input from the last key only when whole seconds have
    // passed since that key, at least one.
    const sinceLastKey = Date.now() - since - LAST_KEY_MS
    const wholeMs = Math.max(1, Math.ceil(sinceLastKey / SECOND_MS)) * SECOND_MS
    await pause(wholeMs - sinceLastKey)
    const isUntouched = () => lastSynthInputAt() <= since && isUntouchedFor(userIdle(), wholeMs - 1)
    if (!isUntouched()) return false
    const [name, now] = await Promise.all([before, nameOfFront()])
    return name !== undefined && name === now && isUntouched()
  }
}
