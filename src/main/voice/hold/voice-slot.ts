/*
 * Gives the audio path to one owner at a time and numbers each grant, so that sound from an
 * earlier owner can be told from the current owner's. Every event goes through `dispatch`, which
 * runs a pure reducer, stores the state it returns and then announces a preemption. A caller keeps
 * the number it got on acquiring and hands it back to check a chunk or to release.
 */
import { createListeners } from '../../../shared/util/listeners.ts'

type SlotOwner = 'ptt_mic' | 'realtime_ambient' | 'tts_playback'

interface VoiceSlotState {
  readonly owner: SlotOwner | 'free'
  /** Incremented by each grant. */
  readonly slotGenId: number
  readonly askId: string | null
}

type VoiceSlotEvent =
  | { type: 'chunk' | 'ws_message' | 'release'; slotGenId: number }
  | { type: 'acquire'; owner: SlotOwner; askId?: string | null }
  | { type: 'turn_end'; askId?: string }
  | { type: 'abort' }

interface Preemption {
  type: 'preempt'
  owner: SlotOwner
  slotGenId: number
  by: SlotOwner
}

type VoiceSlotEffect =
  | Preemption
  | { type: 'drop_stale_chunk'; slotGenId: number }
  | { type: 'deny'; requested: SlotOwner; heldBy: 'ptt_mic' }
  | { type: 'grant' | 'release'; owner: SlotOwner; slotGenId: number }

interface SlotStep {
  state: VoiceSlotState
  accepted?: boolean
  effects: VoiceSlotEffect[]
}

/** The push-to-talk microphone always wins the slot. The other two owners preempt each other. */
function reduceVoiceSlot(state: VoiceSlotState, event: VoiceSlotEvent): SlotStep {
  const { owner, slotGenId } = state
  // A release keeps the old number. After grant 3 is released the slot is free but still says 3,
  // so without the check for 'free' a late chunk of grant 3 would pass.
  const isCurrent = owner !== 'free' && 'slotGenId' in event && event.slotGenId === slotGenId
  const unchanged = { state, effects: [] }
  // Releasing a free slot yields no effect, so a second release does no harm.
  const released: SlotStep =
    owner === 'free'
      ? unchanged
      : { state: { owner: 'free', slotGenId, askId: null }, effects: [{ type: 'release', owner, slotGenId }] }

  switch (event.type) {
    case 'chunk':
    case 'ws_message':
      if (isCurrent) return { ...unchanged, accepted: true }
      return { state, accepted: false, effects: [{ type: 'drop_stale_chunk', slotGenId: event.slotGenId }] }
    case 'acquire': {
      // The microphone is refused nothing, not even by itself: a new press replaces the old grant
      // and gets its own number.
      if (owner === 'ptt_mic' && event.owner !== 'ptt_mic') {
        return { state, accepted: false, effects: [{ type: 'deny', requested: event.owner, heldBy: owner }] }
      }
      // With tts_playback holding grant 4, an acquire by ptt_mic yields a preempt of 4 followed by
      // a grant of 5.
      const granted = { owner: event.owner, slotGenId: slotGenId + 1 }
      const effects: VoiceSlotEffect[] = [{ type: 'grant', ...granted }]
      if (owner !== 'free') effects.unshift({ type: 'preempt', owner, slotGenId, by: event.owner })
      return { state: { ...granted, askId: event.askId ?? null }, accepted: true, effects }
    }
    case 'release':
      // An owner that was preempted still holds its old number, so its late release cannot free
      // the slot of its successor.
      return { ...(isCurrent ? released : unchanged), accepted: isCurrent }
    case 'turn_end':
      return event.askId && state.askId && event.askId !== state.askId ? unchanged : released
    case 'abort':
      return released
  }
}

export type VoiceSlot = ReturnType<typeof createVoiceSlot>

/** The one right to the audio path. */
export function createVoiceSlot() {
  const preemptions = createListeners<[Preemption]>('[jarn-voice] slot preemption')
  let state: VoiceSlotState = { owner: 'free', slotGenId: 0, askId: null }

  function dispatch(event: VoiceSlotEvent) {
    const step = reduceVoiceSlot(state, event)
    // Stored before the listeners run, so a listener that reads the current slot sees the new
    // owner and not the one that lost it.
    state = step.state
    for (const effect of step.effects) if (effect.type === 'preempt') preemptions.emit(effect)
    return step
  }

  return {
    currentVoiceSlot: () => state,
    /** On a denial, `slotGenId` is the holder's. */
    acquireVoiceSlot(owner: SlotOwner, askId?: string | null) {
      const step = dispatch({ type: 'acquire', owner, askId })
      return { granted: step.accepted === true, slotGenId: step.state.slotGenId }
    },
    releaseVoiceSlot: (slotGenId: number): void => void dispatch({ type: 'release', slotGenId }),
    // Asking changes nothing: the reducer returns the same state for a chunk, whether it accepts
    // or refuses it.
    isVoiceSlotChunkValid: (slotGenId: number) => dispatch({ type: 'chunk', slotGenId }).accepted === true,
    onVoiceSlotPreempted: preemptions.add,
  }
}
