import type { SessionUpdateEvent } from '../../../../shared/voice/realtime/client-events.ts'

/** Switches the service's turn detection. It never answers a detected turn itself: the line judges the turn first. */
export const conversationWindowSessionUpdate = (
  open: boolean,
  { interruptResponse = true } = {},
): SessionUpdateEvent => ({
  type: 'session.update',
  session: {
    type: 'realtime',
    audio: {
      input: {
        turn_detection: open
          ? {
              type: 'semantic_vad',
              eagerness: 'medium',
              create_response: false,
              interrupt_response: interruptResponse,
            }
          : null,
      },
    },
  },
})
