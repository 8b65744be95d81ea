import type { TransportServices } from './connection/transport.ts'
import type { RealtimeCallbacks, RealtimeOptions, RealtimeSession } from './session.ts'
import { type LineServices, startRealtimeConversation } from './start.ts'

const WARM_INTERVAL_MS = 60_000

const PAGE_NETWORK = {
  createPeerConnection: () => new RTCPeerConnection(),
  fetch: (url, init) => fetch(url, init),
} satisfies Partial<TransportServices>

/** The live lines of a page: the active one, and any earlier one that is finishing its last sentence. */
export class RealtimeLines {
  readonly #services: LineServices
  #sessions: RealtimeSession[] = []
  #warmedAt = Number.NEGATIVE_INFINITY

  constructor(services: Omit<LineServices, keyof typeof PAGE_NETWORK> & Partial<TransportServices>) {
    this.#services = { ...PAGE_NETWORK, ...services }
  }

  /** A line that is still active ends when it is quiet. */
  startRealtimeConversation(options: RealtimeOptions, callbacks: RealtimeCallbacks): RealtimeSession {
    void this.getActiveRealtime()?.stopWhenQuiet('a newer line started')
    const session = startRealtimeConversation(this.#services, options, callbacks)
    this.#sessions = [...this.#sessions.filter(({ closed }) => !closed), session]
    return session
  }

  getActiveRealtime(): RealtimeSession | null {
    const newest = this.#sessions.at(-1)
    return newest && !newest.closed ? newest : null
  }

  /** Opens the connection to the service and wakes the audio stack, ahead of a connect. */
  warmRealtimeVoicePath(): void {
    if (Date.now() - this.#warmedAt < WARM_INTERVAL_MS) return
    this.#warmedAt = Date.now()
    const { callsUrl, fetch } = this.#services
    void Promise.allSettled([
      fetch(callsUrl, { method: 'HEAD', mode: 'no-cors' }),
      navigator.mediaDevices.enumerateDevices(),
    ])
  }

  dispose(): void {
    for (const session of this.#sessions.splice(0)) session.stop()
  }
}
