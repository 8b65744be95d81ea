import { IDLE_TIMEOUT_MS } from '../life/idle.ts'
import type { LineEvents, LineSlot, OpenOptions } from './line-slot.ts'
import { createVoiceReconnector } from './reconnector.ts'
import type { LineView } from './view/line-view.ts'

interface ConnectionDeps {
  slot: LineSlot
  view: Pick<LineView, 'shown' | 'ambient' | 'show' | 'update'>
  events(): LineEvents
  taskActive(): boolean
  /** The user is speaking or dictating, or has a transcript under review. */
  userBusy(): boolean
}

/** Decides when a line is opened, and brings a dropped one back. */
export function createConnection({ slot, view, events, taskActive, userBusy }: ConnectionDeps) {
  let lastTurnAt = 0
  let listenedAtDrop = false
  const reconnector = createVoiceReconnector({
    async connect() {
      // After a sleep of the computer, or while muted, the microphone must not open by itself.
      const handsFree = listenedAtDrop && Date.now() - lastTurnAt < IDLE_TIMEOUT_MS
      await slot.open({ sessionId: slot.sessionId, handsFree }, events())
      return slot.status === 'live'
    },
    busy: userBusy,
    sessionUp: () => slot.session !== null,
    onChange: (reconnecting) => view.update({ reconnecting }),
    onGiveUp: () => view.update({}),
  })

  return {
    /** Opens a line that the user asked for, and shows it. */
    startRealtimeConvo(options: OpenOptions): Promise<void> {
      reconnector.cancel('another open took over')
      const opened = slot.open(options, events())
      view.show()
      return opened
    },

    /** Opens a line only to speak. Returns whether a line is up or on its way. */
    attachAmbient(): boolean {
      // A reconnect is left to finish, because its line continues the conversation.
      if (slot.session || reconnector.active()) return true
      if (slot.paused) return false
      void slot.open({}, events())
      return true
    },

    noteTurn(): void {
      lastTurnAt = Date.now()
    },

    noteVoiceDropped(): void {
      listenedAtDrop = slot.handsFree && !view.shown.muted
      if (view.ambient && !taskActive())
        console.log('[jarn-realtime] auto-reconnect skipped: the dropped line was an idle ambient attach')
      else reconnector.start('drop')
    },

    cancelReconnect: reconnector.cancel,
  }
}
