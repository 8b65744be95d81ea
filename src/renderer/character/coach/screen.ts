import type { ComputerObservation } from '../../../shared/ipc/computer-acts.ts'
import { pause } from '../../../shared/util/pause.ts'
import { type CoachRun, logCoach } from './run.ts'

const SETTLE_POLL_MS = 200
const COACH_SETTLE_QUIET_DIFF = 0.4

/** A bitmap of the display, 32 pixels wide, with four bytes for each pixel. */
export type Thumb = Uint8Array

/** Resolves to null when the screen cannot be read. */
export async function observeScreen({ jarn }: CoachRun): Promise<ComputerObservation | null> {
  const observation = await jarn.computerTurn().catch(() => null)
  return observation?.ok && !('thumb' in observation) ? observation : null
}

export async function takeThumb({ jarn }: CoachRun): Promise<Thumb | null> {
  const reply = await jarn.computerTurn({ thumbOnly: true }).catch(() => null)
  const text = reply && 'thumb' in reply ? reply.thumb : ''
  return text ? Uint8Array.from(atob(text), (byte) => byte.charCodeAt(0)) : null
}

/** The mean difference of the colour channels, from 0 to 255. */
export function thumbDiff(one: Thumb, other: Thumb): number {
  if (one.length !== other.length) return 255
  const total = one.reduce((sum, byte, at) => (at % 4 === 3 ? sum : sum + Math.abs(byte - other[at]!)), 0)
  return total / (one.length * 0.75)
}

/** Like `thumbDiff`, but a strong change of a small area counts more. */
export function localThumbDiff(one: Thumb, other: Thumb): number {
  if (one.length !== other.length) return 255
  const total = one.reduce((sum, byte, at) => (at % 4 === 3 ? sum : sum + (byte - other[at]!) ** 2), 0)
  return Math.sqrt(total / (one.length * 0.75))
}

/** Waits until three thumbnails in a row look the same. */
export async function waitCoachScreenSettle(run: CoachRun, maxMs: number): Promise<void> {
  const startedAt = Date.now()
  let previous: Thumb | null = null
  let quietPolls = 0
  while (Date.now() - startedAt < maxMs) {
    const thumb = await takeThumb(run)
    if (run.stale()) return
    if (thumb && previous)
      quietPolls = thumbDiff(thumb, previous) < COACH_SETTLE_QUIET_DIFF ? quietPolls + 1 : 0
    if (quietPolls === 2) break
    previous = thumb ?? previous
    await pause(SETTLE_POLL_MS)
  }
  if (!run.stale())
    logCoach(`screen settle: ${quietPolls === 2 ? 'quiet' : 'still moving'} ${Date.now() - startedAt}ms`)
}
