/*
 * Follows one hold at a time from key press to utterance. A press starts the recording and emits
 * 'start'; the keys coming up emit 'end' and leave a short wait for the tap report that makes the
 * hold a turn. The report may come while the keys are down, after they are up, or with no hold
 * known. A turn is detached from the shared `hold` before its audio is transcribed, so a new press
 * can't disturb it.
 */
import type { SceneId } from '../../../shared/setup/scenes.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { holdKeysDown } from './keys/combos.ts'
import type { KeyState } from './keys/key-state.ts'
import { type HoldMic, NO_MIC, type StageMicrophone } from './microphone/stage-microphone.ts'
import type { Utterance } from './utterances.ts'

/**
 * How long after the keys come up a tap report can still claim the hold.
 */
const TAP_WAIT_MS = 600
const SPEECH_FLOOR = 0.012
const MAX_LEVEL_GAP_MS = 100
const LEVEL_GAIN = 4

/** "short": the keys came up and no turn followed, so the hold is dropped. */
type HoldEvent = 'start' | 'end' | 'short'

interface StageVoiceDeps {
  scene(): SceneId | null
  keys: Pick<KeyState, 'onChange'>
  /** Tells that a hold has ended as a turn. */
  onPttTap(listener: () => void): () => void
  microphone: Pick<StageMicrophone, 'openHoldMic'>
  transcribe(audio: Blob | null): Promise<string>
  notch(mode: 'listening' | 'level' | 'clear', text?: string, level?: number): void
  dispatch(utterance: Utterance): void
}

interface Hold {
  scene: SceneId | null
  startedAt: number
  isHeld: boolean
  isTurn: boolean
  voicedMs: number
  lastLevelAt: number
  mic: Promise<HoldMic>
}

const newHold = (scene: SceneId | null, isHeld: boolean): Hold => ({
  scene,
  startedAt: Date.now(),
  isHeld,
  isTurn: false,
  voicedMs: 0,
  lastLevelAt: 0,
  mic: Promise.resolve(NO_MIC),
})

export type StageVoice = ReturnType<typeof createStageVoice>

/** Turns the push-to-talk keys into hold events, and each hold that counts as a turn into an utterance. */
export function createStageVoice(deps: StageVoiceDeps) {
  const { notch } = deps
  const holds = createListeners<[event: HoldEvent]>('holds')
  let hold: Hold | undefined
  let areDown = false
  let releaseTimer: ReturnType<typeof setTimeout> | undefined

  /** Drops the recording of a hold that never became a turn. */
  function discard(dropped: Hold | undefined): void {
    clearTimeout(releaseTimer)
    // Cancels through the promise, so a microphone that is still opening is cancelled once it is
    // there.
    if (dropped && !dropped.isTurn) void dropped.mic.then(({ recording }) => recording?.cancel())
  }

  function pressKeys(): void {
    // Also clears the release timer of the previous hold, which would otherwise set the new `hold`
    // to undefined.
    discard(hold)
    const started = newHold(deps.scene(), true)
    hold = started
    notch('listening', '')
    holds.emit('start')
    started.mic = deps.microphone.openHoldMic(() => started.isHeld)
  }

  function releaseKeys(ended: Hold): void {
    ended.isHeld = false
    holds.emit('end')
    notch('clear')
    if (ended.isTurn) return
    releaseTimer = setTimeout(() => {
      discard(ended)
      hold = undefined
      holds.emit('short')
    }, TAP_WAIT_MS)
  }

  async function finish(turn: Hold): Promise<void> {
    // Taken before the first await, so the time to open the microphone or transcribe doesn't
    // count.
    const heldMs = Date.now() - turn.startedAt
    const { recording, notReady } = await turn.mic
    // A recording that fails to stop gives an utterance with empty text but `mic: true`.
    const audio = recording ? await recording.stop().catch(() => null) : null
    const text = audio ? await deps.transcribe(audio) : ''
    const voicedMs = Math.round(turn.voicedMs)
    console.log(
      `[jarn-stage] heard a hold ${heldMs}ms voiced=${voicedMs}ms mic=${Boolean(recording)}${notReady ? ' notReady' : ''} textLen=${text.length}`,
    )
    deps.dispatch({
      scene: turn.scene,
      text,
      heldMs,
      voicedMs,
      mic: Boolean(recording),
      ...(notReady && { notReady }),
    })
  }

  function turn(): void {
    // The helper may report a turn whose keys the page never saw.
    const current = hold ?? newHold(deps.scene(), false)
    if (current.isTurn) return
    current.isTurn = true
    clearTimeout(releaseTimer)
    // `isTurn` is already true, so this emits 'end' and clears the notch without starting the
    // release timer.
    if (current.isHeld) releaseKeys(current)
    hold = undefined
    finish(current).catch((error) => console.error('[jarn-stage] a hold was lost:', error))
  }

  const stopKeys = deps.keys.onChange((keys) => {
    const wereDown = areDown
    areDown = holdKeysDown(keys)
    // Only the change from up to down starts a hold; further key changes while down are ignored.
    if (areDown && !wereDown) pressKeys()
    else if (!areDown && hold?.isHeld) releaseKeys(hold)
  })
  const stopTaps = deps.onPttTap(turn)

  return {
    /** Returns an unsubscribe function. */
    onHold: holds.add,

    noteLevel(rms: number): void {
      if (!hold?.isHeld) return
      const now = performance.now()
      // The first level only sets the clock. Loud levels at 1000, 1050 and 1400 ms add 50 and then
      // 100, as the gap of 350 is capped.
      if (hold.lastLevelAt && rms > SPEECH_FLOOR)
        hold.voicedMs += Math.min(MAX_LEVEL_GAP_MS, now - hold.lastLevelAt)
      hold.lastLevelAt = now
      notch('level', '', Math.min(1, rms * LEVEL_GAIN))
    },

    dispose(): void {
      stopKeys()
      stopTaps()
      discard(hold)
    },
  }
}
