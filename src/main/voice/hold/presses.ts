import { type PttMode, TAP_DEFER_MS } from '../../../shared/ipc/ptt.ts'
import type { PttHold } from './hold.ts'

export interface PressDeps {
  hold: PttHold
  /** Whether an onboarding page takes the presses. They then open no turn. */
  capturing(): boolean
  onCapturedHold(): void
  /** Called when a press has become a hold. Returns true to take the press, which then opens no turn. */
  onConfirmedDown(): boolean
  onTap(): void
  stopHelperMic(reason: string): void
}

interface Press {
  at: number
  captured: boolean
  /** Set until the press is known to be a hold. */
  pendingDownTimer?: NodeJS.Timeout
  confirm(): void
}

export type Presses = ReturnType<typeof createPresses>

/**
 * Turns the key monitor's presses into taps and holds. A release ends only a hold that the keys opened, so the
 * late release of a hold that was ended in another way has no effect.
 */
export function createPresses(deps: PressDeps) {
  const { hold } = deps
  let press: Press | undefined

  const isPending = () => press?.pendingDownTimer !== undefined
  const keyHoldOpen = () => hold.source() === 'hotkey'

  function takePress(): Press | undefined {
    const taken = press
    press = undefined
    clearTimeout(taken?.pendingDownTimer)
    return taken
  }

  function down(mode: PttMode, at = Date.now()): void {
    if (hold.source() || isPending()) return
    const current: Press = {
      at,
      captured: deps.capturing(),
      confirm() {
        clearTimeout(current.pendingDownTimer)
        current.pendingDownTimer = undefined
        if (current.captured) return
        if (!deps.onConfirmedDown()) hold.openKeyHold(mode, at)
        if (!keyHoldOpen()) deps.stopHelperMic('press not forwarded')
      },
    }
    press = current
    current.pendingDownTimer = setTimeout(current.confirm, TAP_DEFER_MS)
  }

  function up(at = Date.now()): void {
    // A process that was busy during the whole hold reads its press and its release together.
    if (press && isPending() && at - press.at >= TAP_DEFER_MS) press.confirm()
    const wasTap = isPending()
    const ended = takePress()
    if (keyHoldOpen()) hold.commit()
    else if (ended?.captured) {
      if (!wasTap) deps.onCapturedHold()
    } else if (wasTap) deps.onTap()
  }

  function cancel(): void {
    takePress()
    if (keyHoldOpen()) hold.cancel('helper_cancel')
  }

  return {
    down,
    up,
    cancel,
    /** Whether a hold of any source is open, or a press may become one. */
    inProgress: () => hold.source() !== null || isPending(),
    /** Whether the helper's audio has a taker. */
    wantsHelperAudio: () => keyHoldOpen() || (isPending() && !press?.captured),

    /** Ends any press and any hold without sending it. */
    abandon(reason: string): void {
      takePress()
      hold.cancel(reason)
      deps.stopHelperMic(reason)
    },

    /** Ends a key press whose release may never arrive. Returns false when there was none. */
    releaseOpenPttHold(reason: string): boolean {
      const open = keyHoldOpen()
      if (!open && !isPending()) return false
      const outcome = open ? 'releasing the hold (sends)' : 'cancelling the press'
      console.log(`[jarn-desktop] ptt: ${reason} during a press; ${outcome}`)
      deps.stopHelperMic(reason.replace(/\s+/g, '-'))
      if (open) up()
      else cancel()
      return true
    },

    reset(): void {
      takePress()
      hold.reset()
    },
  }
}
