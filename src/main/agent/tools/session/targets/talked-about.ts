import type { ThreadEntry } from '../../../../../shared/loop/situation.ts'

const SESSION_HANDLE = /^s\d+$/

/**
 * The sessions that the conversation has used, newest first. `since` is the start of this launch, before which the same
 * handle meant another session.
 */
export function sessionsTalkedAbout(thread: readonly ThreadEntry[], since: number): string[] {
  const targets = thread
    .filter(({ at }) => Date.parse(at) >= since)
    .toReversed()
    .flatMap(({ steps }) => steps.toReversed())
    .filter(
      ({ tool, state }) => tool === 'session' && (!state || state === 'verified' || state === 'unverified'),
    )
    .flatMap(({ target }) => (target && SESSION_HANDLE.test(target) ? [target] : []))
  return [...new Set(targets)]
}
