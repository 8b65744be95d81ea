import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { PhoneEvent } from '../phone-event.ts'
import { agentCard } from './agent-card.ts'

const LASTS_MS = 25_000
const SCAN_MS = 4000
const RESEND_MS = 20_000
const ERROR_MAX = 160

const SESSION_GONE = 'That session is no longer running.'

export interface PhoneAgentsDeps {
  getAgentSessions(): Promise<AgentSession[]>
  /** Rejects with a message for the user. */
  sendFollowUp(session: AgentSession, text: string): Promise<void>
  emit(event: PhoneEvent): void
  /** Returns null when no phone is connected. */
  connectedName(): string | null
}

/** Shows the user's coding agents on the phones and passes replies on to them. */
export function createPhoneAgents({ getAgentSessions, sendFollowUp, emit, connectedName }: PhoneAgentsDeps) {
  let deadline = 0
  let isRunning = false

  async function sendCards(): Promise<void> {
    let sent = { text: '', at: 0 }
    while (Date.now() < deadline && connectedName() !== null) {
      const sessions = (await getAgentSessions()).filter(({ hostedByJarn }) => !hostedByJarn).map(agentCard)
      const text = JSON.stringify(sessions)
      const at = Date.now()
      if (text !== sent.text || at - sent.at > RESEND_MS) {
        emit({ type: 'agents.list', sessions, at })
        sent = { text, at }
      }
      await pause(SCAN_MS)
    }
  }

  return {
    /** Lasts 25 s; a phone that still watches asks again. */
    watchAgents(): void {
      deadline = Date.now() + LASTS_MS
      if (isRunning) return
      isRunning = true
      void sendCards()
        .catch((error) => console.warn('[phone-companion] agent scan failed', error))
        .finally(() => {
          isRunning = false
        })
    },
    unwatchAgents(): void {
      deadline = 0
    },

    async replyToAgent(sessionId: string, text: string): Promise<void> {
      const report = (error?: string) =>
        emit({ type: 'agents.sent', sessionId, ok: error === undefined, error })
      try {
        const session = (await getAgentSessions()).find((each) => each.sessionId === sessionId)
        if (!session || !text) return report(SESSION_GONE)
        await sendFollowUp(session, text)
        report()
      } catch (error) {
        report(cutCharsSafe(messageOf(error), ERROR_MAX) || "Couldn't send it.")
      }
    },
  }
}
