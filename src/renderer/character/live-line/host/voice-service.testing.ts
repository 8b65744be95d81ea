/*
 * Replaces the voice connection with lines that a test steers by hand. `startLine` builds a
 * session whose methods are mocks, keeps it in `lines` and then lets it connect, refuse, fail or
 * hang according to `outcome`. Session methods such as `stop` report back through the same
 * callbacks that a real session would use, while `hear`, `say` and `drop` play the user, the voice
 * and the network.
 */
import { vi } from 'vitest'
import type { RealtimeCallbacks, RealtimeOptions, RealtimeSession } from '../session.ts'

function fakeSession(id: string, options: RealtimeOptions, on: Required<RealtimeCallbacks>) {
  const { promise: opened, resolve: settle } = Promise.withResolvers<void>()
  const session = {
    id,
    pttMode: options.pttMode,
    opened,
    closed: false,
    speaking: false as boolean,
    capturing: false,
    taskActive: false,
    speak: vi.fn<RealtimeSession['speak']>(() => true),
    narrate: vi.fn(() => true),
    deliverAnswer: vi.fn(() => true),
    interrupt: vi.fn(),
    askText: vi.fn(() => true),
    answerTurn: vi.fn<RealtimeSession['answerTurn']>((text) => {
      // A typed ask comes back as a user turn before the call returns, so callers must cope with
      // that callback running inside their own call.
      on.onTurn({ role: 'user', text, at: Date.now() })
      return 'asked'
    }),
    recordExchange: vi.fn(() => true),
    setTaskActive: vi.fn(),
    retireVoiceGoal: vi.fn(),
    injectContext: vi.fn(() => true),
    injectImage: vi.fn(async () => true),
    beginPttCapture: vi.fn(() => true),
    endPttCapture: vi.fn(() => on.onCaptureEnd({ committed: true, reason: 'release' })),
    cancelPttCapture: vi.fn((reason: string) => on.onCaptureEnd({ committed: false, reason })),
    setPttDrawing: vi.fn(),
    setMuted: vi.fn(),
    releaseMic: vi.fn(),
    openConversationWindow: vi.fn(() => {
      // Only reports an end time 8 seconds ahead. No timer closes the window here.
      on.onConversationWindow(Date.now() + 8000)
      return true
    }),
    closeConversationWindow: vi.fn(() => on.onConversationWindow(null)),
    stop: vi.fn(() => {
      on.onStatus('ended')
      // Settles `opened` here too, or code that awaits a line stopped while connecting would hang.
      settle()
    }),
    stopWhenQuiet: vi.fn(async () => {}),
  } satisfies RealtimeSession

  return {
    options,
    on,
    session,
    spoken: () => session.speak.mock.calls.map(([text]) => text),
    connect() {
      on.onStatus('live')
      settle()
    },
    refuse() {
      on.onBlocked('No voice', { reason: 'no_voice' })
      settle()
    },
    fail(message = 'Voice connection failed (HTTP 500)') {
      on.onStatus('error', message)
      settle()
    },
    // The drop is reported before the error status, so the owner can tell it from a line that
    // failed to connect.
    drop() {
      on.onTransportDropped()
      on.onStatus('error', 'Connection dropped')
    },
    /** The user says this. Resolves to whether the window took the ask. */
    hear(text: string) {
      on.onUserPartial(text)
      on.onTurn({ role: 'user', text, at: Date.now() })
      return on.interceptUserAsk(text)
    },
    /** The voice says this, to its end. */
    say(text: string) {
      on.onSpokenLine(text)
      on.onTurn({ role: 'assistant', text, at: Date.now() })
      on.onSpokenLine('')
    },
  }
}

export type FakeLine = ReturnType<typeof fakeSession>

/** Stands in for the connection to the voice service. It refuses every line, like a backend without a key. */
export function fakeVoiceService() {
  const service = {
    lines: [] as FakeLine[],
    /** What happens to each new line. Null leaves it connecting. */
    outcome: 'refuse' as 'connect' | 'refuse' | 'fail' | null,
    startLine(options: RealtimeOptions, callbacks: RealtimeCallbacks): RealtimeSession {
      const id = options.sessionId ?? `conversation-${service.lines.length + 1}`
      const line = fakeSession(id, options, callbacks as Required<RealtimeCallbacks>)
      // Read when the line starts, so a later change of `outcome` affects the next line only.
      const { outcome } = service
      service.lines.push(line)
      // Runs in a microtask, so the caller already holds the session when the first status
      // arrives.
      if (outcome) void Promise.resolve().then(() => line[outcome]())
      return line.session
    },
  }
  return service
}
