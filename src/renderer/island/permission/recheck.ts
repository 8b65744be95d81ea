/*
 * Asks for the current permissions under a time limit and reduces the answer to one status and one
 * sentence. Whatever goes wrong on the way ends as an error status, so callers need no handling of
 * their own.
 */
import type { MissingPermission, PermissionState } from '../../../shared/ipc/permissions.ts'

const RECHECK_TIMEOUT_MS = 8000
/**
 * Translates the ids of a card into the field names of the reported state.
 */
const FIELDS = { screen: 'screenRecording', ax: 'accessibility', mic: 'microphone' } as const

export interface RecheckFeedback {
  status: 'granted' | 'waiting' | 'error'
  message: string
}

type Required = Pick<MissingPermission, 'id' | 'name'>

const namesOf = (items: Required[]) => items.map(({ name }) => name).join(' and ')

function judge(state: Partial<PermissionState>, required: Required[]): RecheckFeedback {
  // Comes before the look at the fields, so a failed capture is reported even where the state says
  // granted. It counts only if the screen is required.
  if (state.screenCaptureError && required.some(({ id }) => id === 'screen')) {
    return { status: 'error', message: state.screenCaptureError }
  }
  const missing = required.filter(({ id }) => state[FIELDS[id]] !== 'granted')
  if (missing.length === 0) return { status: 'granted', message: 'Access is enabled. You can continue.' }
  // An absent field counts as unknown. One unknown is enough for an error, so “waiting” means that
  // each missing permission was reported with a definite state.
  const unknown = missing.filter(({ id }) => (state[FIELDS[id]] ?? 'unknown') === 'unknown')
  if (unknown.length > 0)
    return { status: 'error', message: `Couldn’t confirm ${namesOf(unknown)}. Try again.` }
  return {
    status: 'waiting',
    message: `macOS still reports ${namesOf(missing)} unavailable. If it’s already on, quit and reopen Jarn.`,
  }
}

/** Reads the permissions again and words the result. Never rejects. */
export async function permissionRecheck(
  check: () => Promise<Partial<PermissionState>>,
  required: Required[],
): Promise<RecheckFeedback> {
  // Can only reject, so winning the race leads straight to the catch.
  const timeout = Promise.withResolvers<never>()
  const timer = setTimeout(timeout.reject, RECHECK_TIMEOUT_MS)
  try {
    // The await keeps a rejection inside this try. Returning the bare promise would let it pass
    // the catch.
    return judge(await Promise.race([check(), timeout.promise]), required)
  } catch {
    return { status: 'error', message: 'Couldn’t check permissions. Try again.' }
  } finally {
    // A check that is done in time leaves no timer behind.
    clearTimeout(timer)
  }
}
