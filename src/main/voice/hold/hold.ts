/*
 * Carries out what the hold's state machine decides. Each public call dispatches an event, which
 * updates the state, runs the timer and the voice slot, informs the listeners and returns the
 * actions that took place. The callers tell the character page and the island only when the
 * expected action is among them, so a refused event stays silent.
 */
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { PillToggleResult, PttMode, PttSource } from '../../../shared/ipc/ptt.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { emitDomainEvent, type WindowTarget } from '../../ipc/domain-events.ts'
import type { ReportOnce } from '../report-once.ts'
import { HOLD_CEILING_MS, initialPttHoldState, type PttHoldEvent, reducePttHold } from './hold-state.ts'
import type { VoiceSlot } from './voice-slot.ts'

const ONBOARDING_VOICE_FLASH_MS = 1200

export interface HoldDeps {
  voiceSlot: VoiceSlot
  /** Null while there is no live one. */
  getCharacterWindow(): WindowTarget | null
  showIsland(options: { reason: string; force: boolean }): unknown
  updateIsland(patch: IslandState): void
  monitorStatus(): { alive: boolean; parked: boolean }
  /** Does nothing when the helper's microphone is off. */
  stopHelperMic(reason: string): void
  restartMonitor(why: string): void
  reportOnce: ReportOnce
}

/** The reason of an abort is "stranded" when the hold reached its ceiling. */
type HoldChange =
  | { action: 'start'; source: PttSource; mode: PttMode }
  | { action: 'commit' }
  | { action: 'abort'; reason: string }

export type PttHold = ReturnType<typeof createPttHold>

/** The one push-to-talk hold: its timer, its voice slot, and what the character page and the island are told. */
export function createPttHold(deps: HoldDeps) {
  const { voiceSlot, getCharacterWindow, updateIsland } = deps
  const { ptt } = IPC_DOMAIN
  const changes = createListeners<[HoldChange]>('[jarn-desktop] ptt')
  let state = initialPttHoldState
  let holdOpenTimer: NodeJS.Timeout | undefined
  let flashTimer: NodeJS.Timeout | undefined
  // Set from the start of a hold until its slot is given back, so a second release does nothing.
  let pttSlotGenId: number | undefined
  /** Of the latest hold. For a key hold, only the character page sets the island's "listening". */
  let openedByPill = false

  function releasePttVoiceSlot(): void {
    if (pttSlotGenId !== undefined) voiceSlot.releaseVoiceSlot(pttSlotGenId)
    pttSlotGenId = undefined
  }

  function dispatchPttHold(event: PttHoldEvent): HoldChange['action'][] {
    const step = reducePttHold(state, event)
    // Stored before the effects run, because listeners may ask for the status and the ceiling's
    // handler dispatches again; both must see the new state.
    state = step.state
    const actions: HoldChange['action'][] = []
    function changed(change: HoldChange) {
      actions.push(change.action)
      changes.emit(change)
    }
    for (const effect of step.effects) {
      if (effect.type === 'clear_ceiling') clearTimeout(holdOpenTimer)
      else if (effect.type === 'arm_ceiling') {
        const { holdGenId, delayMs } = effect
        // The timer brings the number of the hold that set it, so the reducer can ignore it once
        // another hold is open.
        holdOpenTimer = setTimeout(() => dispatchPttHold({ type: 'ceiling_timeout', holdGenId }), delayMs)
      } else if (effect.type === 'start_capture') {
        // The slot is taken before the listeners hear of the start, and given back before they
        // hear of the end.
        pttSlotGenId = voiceSlot.acquireVoiceSlot('ptt_mic').slotGenId
        changed({ action: 'start', source: effect.source, mode: effect.mode })
      } else if (effect.type === 'commit_capture') {
        releasePttVoiceSlot()
        changed({ action: 'commit' })
      } else {
        releasePttVoiceSlot()
        const stranded = effect.reason === 'ceiling_timeout'
        changed({ action: 'abort', reason: stranded ? 'stranded' : effect.reason })
        // Comes last, after the listeners have heard of the abort. A timer started this dispatch,
        // so no caller is there to read the actions and tell the page.
        if (stranded) onHoldCeilingExpired()
      }
    }
    return actions
  }

  /** Returns false when no hold was open. */
  function abort(reason: string): boolean {
    const aborted = dispatchPttHold({ type: 'cancel', reason }).includes('abort')
    // Leads on from 'cancelling' to idle, without which the next press would be refused. When no
    // hold was open it changes nothing.
    dispatchPttHold({ type: 'cancel_settled' })
    return aborted
  }

  function announceStart(pressedAt: number): void {
    const window = getCharacterWindow()
    if (!window) {
      // The hold is already open at this point, so it has to be aborted to stop its timer and free
      // the slot. The page and the island have heard nothing of it yet.
      abort('no_window')
      return
    }
    // A flash that is still running would otherwise turn "listening" off in the middle of this
    // hold.
    clearTimeout(flashTimer)
    // Remembered here because the state's source is null again by the time the end is announced.
    openedByPill = state.source === 'pill'
    deps.showIsland({ reason: openedByPill ? 'pill' : 'push-to-talk', force: true })
    if (openedByPill) updateIsland({ listening: true })
    emitDomainEvent(window, ptt, 'ptt:keydown', pressedAt)
    emitDomainEvent(window, ptt, 'ptt:down', state.mode)
  }

  function announceEnd(event: 'ptt:up' | 'ptt:cancel'): void {
    if (openedByPill) updateIsland({ listening: false })
    emitDomainEvent(getCharacterWindow(), ptt, event)
  }

  function onHoldCeilingExpired(): void {
    console.warn(
      `[jarn-desktop] ptt: a hold has been open for ${HOLD_CEILING_MS / 1000}s with no release from the helper — cancelling it so the microphone cannot stay open`,
    )
    deps.reportOnce('push-to-talk hold exceeded its ceiling with no release', {
      where: 'ptt.hold_stranded',
      level: 'warning',
      data: { ceiling_ms: HOLD_CEILING_MS },
    })
    // The ceiling leaves the phase at 'cancelling'. Settling it first lets the next press open a
    // hold.
    dispatchPttHold({ type: 'cancel_settled' })
    // The microphone is stopped before the restart below, while the helper that runs it is still
    // the current one.
    deps.stopHelperMic('hold ceiling')
    announceEnd('ptt:cancel')
    deps.restartMonitor('stranded hold')
  }

  const status = (): PillToggleResult => ({
    holding: state.phase === 'holding',
    holdGenId: state.holdGenId,
    source: state.source,
  })

  return {
    status,
    /** What opened the hold; null when none is open. */
    source: () => state.source,
    onHoldChange: changes.add,
    noteMonitorStatus: () => void dispatchPttHold({ type: 'monitor_status', ...deps.monitorStatus() }),

    openKeyHold(mode: PttMode, pressedAt: number): void {
      // `now` is when the hold opens, while `pressedAt` is the earlier time of the physical press,
      // which only the page is told.
      const actions = dispatchPttHold({ type: 'down', source: 'hotkey', mode, now: Date.now() })
      if (actions.includes('start')) announceStart(pressedAt)
    },
    commit(): void {
      // Ends any open hold, the pill's too, so the caller must know that the release belongs to
      // it. After the pill has sent a key hold and none is open, this does nothing.
      if (dispatchPttHold({ type: 'up', now: Date.now() }).includes('commit')) announceEnd('ptt:up')
    },
    cancel(reason: string): void {
      if (abort(reason)) announceEnd('ptt:cancel')
    },
    reset(): void {
      clearTimeout(flashTimer)
      // Listeners hear of an abort if a hold was open, but the page and the island are not told.
      dispatchPttHold({ type: 'reset' })
    },

    /** Opens a hold, or ends and sends the open one, whatever opened it. */
    handlePillTogglePtt(mode: PttMode = 'act'): PillToggleResult {
      const now = Date.now()
      dispatchPttHold({ type: 'monitor_status', ...deps.monitorStatus() })
      const actions = dispatchPttHold({ type: 'pill_toggle', mode, now })
      // A pill press has no separate key time, so the moment of the call serves as the time of the
      // press.
      if (actions.includes('start')) announceStart(now)
      else if (actions.includes('commit')) {
        announceEnd('ptt:up')
        // The hold may have come from the keys, with the helper still recording.
        deps.stopHelperMic('pill')
      }
      // Read after the announcement, so a hold that was aborted for want of a window is reported
      // as not holding.
      return status()
    },

    /** Ends the hold for a control of the island. The character page is told by that control's own event. */
    settlePillOrActivePttHold(action: 'up' | 'cancel', reason = 'notch_control'): boolean {
      if (state.phase !== 'holding') return false
      // The returned actions are not used, because announcing them would send the page a second
      // event.
      if (action === 'up') dispatchPttHold({ type: 'up', now: Date.now() })
      else abort(reason)
      deps.stopHelperMic(reason)
      if (openedByPill) updateIsland({ listening: false })
      return true
    },

    flashOnboardingVoice(): void {
      // A second flash restarts the time, so the first one's timer cannot cut it short.
      clearTimeout(flashTimer)
      updateIsland({ listening: true, transcript: '' })
      flashTimer = setTimeout(
        () => updateIsland({ listening: false, transcript: '' }),
        ONBOARDING_VOICE_FLASH_MS,
      )
    },
  }
}
