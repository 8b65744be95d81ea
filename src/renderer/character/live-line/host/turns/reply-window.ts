import { isPlayMusicAsk } from '../../../../../shared/asks/ask-shapes.ts'
import { mediaTransportIntent } from '../../../local-asks/media.ts'
import type { LineSlot } from '../line-slot.ts'

/** Lets the end of the voice die away in the room before the microphone is live. */
const ARM_DELAY_MS = 250
/** A line that is spoken later than this after the user's ask, or after its task, is no answer to it. */
const ANSWER_WITHIN_MS = 60_000

interface ReplyWindowDeps {
  slot: Pick<LineSlot, 'liveSession'>
  /** A task runs, a question is up or the user is speaking. */
  busy(): boolean
}

/** Lets the user reply without the talk keys, once for each spoken ask that the voice has answered. */
export function createReplyWindow({ slot, busy }: ReplyWindowDeps) {
  let owedUntil = 0
  let armTimer: ReturnType<typeof setTimeout> | undefined

  function disarm(): void {
    clearTimeout(armTimer)
    armTimer = undefined
    owedUntil = 0
  }

  return {
    disarm,
    isArming: (): boolean => armTimer !== undefined,

    noteSpokenAsk(ask: string): void {
      disarm()
      // An open microphone pauses the user's music.
      if (!isPlayMusicAsk(ask) && !mediaTransportIntent(ask)) owedUntil = Date.now() + ANSWER_WITHIN_MS
    },

    /** The ask's task has ended, however long it took. */
    noteTaskEnded(): void {
      if (owedUntil > 0) owedUntil = Date.now() + ANSWER_WITHIN_MS
    },

    /** The voice stopped speaking. */
    armConversationWindow(): void {
      if (busy() || Date.now() > owedUntil) return
      clearTimeout(armTimer)
      armTimer = setTimeout(() => {
        armTimer = undefined
        if (!busy() && slot.liveSession()?.openConversationWindow()) owedUntil = 0
      }, ARM_DELAY_MS)
    },

    closeConversationWindowNow(reason: string): void {
      disarm()
      slot.liveSession()?.closeConversationWindow(reason)
    },
  }
}
