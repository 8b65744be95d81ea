import type { SessionUpdateEvent } from '../../../../shared/voice/realtime/client-events.ts'
import { MAX_ENDPOINT_SILENCE_MS } from '../input/turn-taking/end-of-turn.ts'

const CONVO_WINDOW_VAD_THRESHOLD = 0.5
const CONVO_WINDOW_PREFIX_PADDING_MS = 300

interface DetectionOptions {
  /** "server" ends a turn by its silence alone, "semantic" also by its words. */
  mode?: 'semantic' | 'server'
  interruptResponse?: boolean
  eagerness?: string
  silenceDurationMs?: number
}

/** Switches the service's turn detection. It never answers a detected turn itself: the line judges the turn first. */
export function conversationWindowSessionUpdate(
  open: boolean,
  {
    mode = 'semantic',
    interruptResponse = true,
    eagerness = 'medium',
    silenceDurationMs = MAX_ENDPOINT_SILENCE_MS,
  }: DetectionOptions = {},
): SessionUpdateEvent {
  const replies = { create_response: false, interrupt_response: interruptResponse }
  const detection =
    mode === 'semantic'
      ? ({ type: 'semantic_vad', eagerness, ...replies } as const)
      : ({
          type: 'server_vad',
          threshold: CONVO_WINDOW_VAD_THRESHOLD,
          prefix_padding_ms: CONVO_WINDOW_PREFIX_PADDING_MS,
          silence_duration_ms: silenceDurationMs,
          ...replies,
        } as const)
  return {
    type: 'session.update',
    session: { type: 'realtime', audio: { input: { turn_detection: open ? detection : null } } },
  }
}
