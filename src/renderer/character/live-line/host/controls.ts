import type { HostDeps, HostParts } from './parts.ts'
import { wantsHandsFree } from './turns/turn-kinds.ts'

export type LineControls = ReturnType<typeof createLineControls>

/** The ways in which the user makes the line hands-free, stops, ends or mutes it. */
export function createLineControls(deps: HostDeps, parts: HostParts) {
  const { controller, listening, speech } = deps
  const { slot, view, connection, answering, replyWindow, intercept, directChat, dropParked } = parts

  /** With `drainCause`, the voice first finishes what it is saying. */
  function endRealtimeConvo(drainCause?: string): void {
    connection.cancelReconnect('the line was ended')
    directChat.cancel()
    slot.end(drainCause)
  }

  return {
    endRealtimeConvo,

    /** Returns true when the ask was for a hands-free conversation. That continues the latest conversation. */
    tryHandsFreeAsk(ask: string, source: 'voice' | 'typed'): boolean {
      if (!wantsHandsFree(ask) || slot.handsFree || slot.paused) return false
      if (speech.isMuted() || controller.task.getState().active) return false
      endRealtimeConvo()
      parts.clearIsland(ask)
      const sessionId = deps.latestConversation()
      void connection.startRealtimeConvo({ sessionId, handsFree: true }).then(() => {
        // Another line may have taken its place meanwhile, or a newer ask may run.
        if (slot.handsFree) slot.liveSession()?.speak("I'm listening.")
        // A refused line shows no error, so the loop answers the ask.
        else if (slot.status === 'ended' && slot.paused && !controller.task.getState().active)
          void controller.start(ask, { source })
      })
      return true
    },

    /** Stops everything that Jarn says or does. A push-to-talk line stays connected. */
    stopAssistantResponse(reason: string): void {
      intercept.supersede()
      directChat.cancel()
      dropParked('stop')
      answering.clearAnswering()
      slot.liveSession()?.interrupt({ hard: true, reason })
      slot.cutDrainingVoice()
      listening.stopListening()
      controller.stop()
      replyWindow.closeConversationWindowNow(reason)
      if (slot.handsFree) endRealtimeConvo()
      view.close()
    },

    /** A line keeps its voice, so the preview goes to a new one. */
    previewVoice(): void {
      const { handsFree, sessionId } = slot
      endRealtimeConvo()
      if (handsFree) void connection.startRealtimeConvo({ sessionId, handsFree })
      parts.spoken.parkVoicePreview()
    },

    toggleRealtimeMuteLocal(): void {
      const session = slot.liveSession()
      if (view.shown.replyWindow || replyWindow.isArming()) {
        replyWindow.closeConversationWindowNow('the user shut the live mic')
      } else if (session) {
        const muted = !view.shown.muted
        session.setMuted(muted)
        view.update({ muted })
      }
    },

    /** The user opened the island to type, and the line's view would cover the text field. */
    yieldToPanel(): void {
      if (slot.handsFree || controller.task.getState().active) return
      replyWindow.closeConversationWindowNow('the user opened the panel')
      view.hide()
    },

    /** A microphone capture begins. A push-to-talk line falls silent and gives its device back. */
    yieldToMicCapture(): void {
      const reason = 'microphone reply'
      const session = slot.liveSession()
      if (!session || slot.handsFree) {
        endRealtimeConvo()
        return
      }
      session.interrupt({ hard: true, reason })
      replyWindow.closeConversationWindowNow(reason)
      session.releaseMic()
      view.hide()
    },
  }
}
