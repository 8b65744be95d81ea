import type { LineHost } from '../live-line/host/line-host.ts'
import type { RealtimeSession } from '../live-line/session.ts'

export type SpeakingSession = Pick<RealtimeSession, 'speak' | 'narrate' | 'speaking' | 'capturing'>

/** What deliveries use of the window's live line. */
export type DeliveryLine = Omit<LineHost, 'liveSession'> & { liveSession(): SpeakingSession | null }

interface FreeLineDeps {
  line: Pick<DeliveryLine, 'liveSession' | 'spokenLine' | 'isAnswering' | 'userPartial'>
  /** The keys are held, or what the user said is being recorded, transcribed or reviewed. */
  isCapturing(): boolean
  isMuted(): boolean
  narratingWalkthrough(): boolean
}

/** Finds the session for a delivery. Each function returns null while this is not the moment to speak. */
export function createFreeLine({ line, isCapturing, isMuted, narratingWalkthrough }: FreeLineDeps) {
  function session(): SpeakingSession | null {
    const live = line.liveSession()
    if (!live || isMuted() || isCapturing() || live.capturing) return null
    return live.speaking || line.spokenLine() ? null : live
  }

  /** For what can wait longer than a timer's end: it comes neither between an ask and its answer, nor in a walkthrough. */
  const idleSession = () =>
    narratingWalkthrough() || line.isAnswering() || line.userPartial() ? null : session()

  return { session, idleSession }
}
