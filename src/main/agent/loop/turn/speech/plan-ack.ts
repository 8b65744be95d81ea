import { Timer } from '../timer.ts'
import type { Say, SpeechContext } from './say.ts'

/** A plan that finishes within this time needs no acknowledgement. */
const ACK_DELAY_MS = 350

/** Speaks a plan's own acknowledgement after a short delay, never while a confirmation is open. */
export function createPlanAck({ confirmations }: SpeechContext, say: Say) {
  const timer = new Timer()
  let pending: string | undefined
  let wanted = false

  function speak(): void {
    wanted = confirmations.anyOpen()
    if (wanted || pending === undefined) return
    const text = pending
    pending = undefined
    say('ack', text)
  }

  function arm(): void {
    if (pending === undefined || timer.running) return
    wanted = confirmations.anyOpen()
    if (!wanted) timer.start(ACK_DELAY_MS, speak)
  }

  return {
    arm,

    set(text: string): void {
      pending ??= text
      arm()
    },

    hold(): void {
      wanted ||= timer.running
      timer.clear()
    },

    releaseHeld(): void {
      if (wanted) arm()
    },

    drop(): void {
      pending = undefined
      timer.clear()
    },
  }
}
