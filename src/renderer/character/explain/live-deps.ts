import { wordCount } from '../../../shared/speech/word-count.ts'
import { pause } from '../../../shared/util/pause.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { SpeechOutput } from '../task/neighbours.ts'
import type { TaskVoice } from '../task/speech/task-voice.ts'
import type { BeatDeps } from './beat.ts'

const VOICE_POLL_MS = 80
const VOICE_START_MS = 1200

/** Also long enough to read the line and look at what it is about. */
const speechCapMs = (line: string) => 4000 + 600 * wordCount(line)

export type DrawingBridge = Pick<
  Window['jarn'],
  'overlaySceneOp' | 'overlayHighlight' | 'overlayHideRing' | 'showCoachStep' | 'onCoachAction'
>

interface LiveBeatSources {
  jarn: DrawingBridge
  speaker: Pick<TaskVoice, 'voice'>
  speech: Pick<SpeechOutput, 'voiceSpeaking' | 'stopVoice'>
}

export function liveBeatDeps({ jarn, speaker, speech }: LiveBeatSources): BeatDeps {
  return {
    async scene(op) {
      const reply = await jarn.overlaySceneOp(op).catch(() => null)
      return { displayed: reply?.displayed === true, markIds: reply?.markIds ?? [] }
    },

    async highlight({ text, region, explanation }) {
      const reply = await jarn.overlayHighlight([{ text, region, explanation }]).catch(() => null)
      return reply?.drawn[0]?.rect ?? null
    },

    clearHighlight: () => withoutWaiting(() => jarn.overlayHighlight([])),

    /** A beat leaves out what points at a missing drawing. The other pictures that it names are on the screen. */
    speak: (line) =>
      speaker.voice(line, { route: 'coach-narration', kind: 'narration', visualRendered: true }),

    /** Gives up when no voice starts, and at the line's cap, so that a lost signal cannot hold a beat. */
    async speechDone(line) {
      const startedAt = Date.now()
      let wasHeard = false
      while (Date.now() - startedAt < speechCapMs(line)) {
        await pause(VOICE_POLL_MS)
        if (speech.voiceSpeaking()) wasHeard = true
        else if (wasHeard || Date.now() - startedAt >= VOICE_START_MS) break
      }
      return wasHeard
    },

    async showLine(card, signal) {
      const { promise: isOver, resolve: end } = Promise.withResolvers<void>()
      const unsubscribe = jarn.onCoachAction(() => end())
      signal.addEventListener('abort', () => end())
      withoutWaiting(() => jarn.showCoachStep(card))
      await Promise.race([isOver, pause(speechCapMs(card.text))])
      unsubscribe()
      withoutWaiting(() => jarn.showCoachStep(null))
      // Removing the card leaves the overlay window open. This hides the window if nothing else is on it.
      withoutWaiting(() => jarn.overlayHideRing())
    },

    stopSpeech: () => speech.stopVoice(),
  }
}
