/*
 * Polls the front application after an activation until the target is there with a window. While
 * the source stays in front it keeps waiting, but another app ends the wait early. Attempts and
 * time awake both limit it.
 */
import { awakeTime } from '../../../shared/util/awake-time.ts'
import type { WindowOwner } from './focus-owner.ts'
import type { AppRef } from './same-app.ts'

const ACTIVATION_ATTEMPTS = 40
const ACTIVATION_TIMEOUT_MS = 3000

interface Reading {
  front: AppRef
  owner: WindowOwner | null
}

interface ActivatedFocusDeps {
  /** The application that was in front before the activation. */
  source: AppRef
  matchesTarget(front: AppRef, owner: WindowOwner | null): boolean
  read(): Promise<Reading>
  pause(): Promise<unknown>
  now(): number
  timeoutMs?: number
}

/** Waits for an application that was activated to come forward with a window. */
export async function waitForActivatedFocus(
  { source, matchesTarget, read, pause, now, timeoutMs = ACTIVATION_TIMEOUT_MS }: ActivatedFocusDeps,
  attempts = ACTIVATION_ATTEMPTS,
): Promise<Reading & { reason?: 'changed' | 'timeout' }> {
  const spentMs = awakeTime(now)
  let front = source
  // Set once the target has been in front. From then on even a return to the source counts as a
  // change, not as waiting.
  let seen = false
  for (let attempt = 1; attempt <= attempts && spentMs() < timeoutMs; attempt++) {
    const reading = await read()
    front = reading.front
    if (matchesTarget(front, reading.owner)) {
      seen = true
      // The target can be in front before its window exists, so without an owner the polling goes
      // on.
      if (reading.owner) return reading
    } else if (seen || front.name !== source.name || front.bundle !== source.bundle) {
      return { front, owner: null, reason: 'changed' }
    }
    // Skips the pause when no further reading would follow it.
    if (attempt < attempts && spentMs() < timeoutMs) await pause()
  }
  return { front, owner: null, reason: 'timeout' }
}
