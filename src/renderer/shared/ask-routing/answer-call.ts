/*
 * Sends an ask with its context to the backend and turns whatever comes back into one flat result.
 * A call first passes the network check and the identity lookup, then gathers attachments and
 * memory side by side, posts the body and validates the reply. Failures that are classified come
 * back as a result with empty texts and an error class, so callers look at success before they use
 * the texts. The lower-level post is also returned, for callers that want the raw response; it
 * rejects when stopped.
 */
import { nowLine } from '../../../shared/asks/now-line.ts'
import type { AskRequest } from '../../../shared/backend/protocol/asks.ts'
import type { AttachedContext } from '../../../shared/ipc/pointing.ts'
import { type EdgeBridge, postEdge, routeBridgeResponse } from '../backend/bridge-calls.ts'
import { type EdgeResponse, runEdgeCall } from '../backend/edge-call.ts'
import { classifyEdgeFailure, type EdgeFailureClass } from '../backend/edge-failure.ts'
import { networkState } from '../backend/network-state.ts'
import { stoppedError } from '../backend/request-scope.ts'
import { z } from '../backend/schema.ts'
import type { BackendIdentity } from '../user-settings/vibe-memory.ts'
import type { AskContext } from './ask-context.ts'

interface AnswerRequest {
  ask: string
  surface?: 'desktop'
  /** What is known of the project that the ask is about. */
  projectContext?: string
  recentConversation?: { role: 'user' | 'assistant'; text: string }[]
  /** An empty string excludes the user's attachments, which belong to another ask. */
  attachments?: ''
  /** Leaves what the user attached for the next ask as well. */
  keepAttachedTray?: boolean
  signal?: AbortSignal
}

interface AnswerResult {
  success: boolean
  title: string
  /** The text to show. */
  answer: string
  /** The text to speak. */
  say: string
  sections: unknown[]
  status?: number
  /** Why there is no answer. */
  errorClass?: EdgeFailureClass
}

export interface AnswerCallDeps extends Pick<AskContext, 'legacyMemoryFields' | 'fetchAttached'> {
  /** The bridge's answer channel; absent in a page without it. */
  answerBridge?: EdgeBridge
  resolveIdentity(): Promise<BackendIdentity | undefined>
  personalContextForAsk(ask: string): Promise<{ memory: string }>
  /** Clears the user's attachments. */
  clearAttachments(): void
}

/**
 * A missing or mistyped text becomes an empty string, so only success: true decides whether a
 * reply counts as an answer.
 */
const text = z.string().catch('')
const AnswerReply = z.object({
  success: z.literal(true),
  title: text,
  answer: text,
  say: text,
  sections: z.array(z.unknown()).catch([]),
})
const NOTHING_ATTACHED: AttachedContext = { text: '', images: [] }

const failure = (errorClass: EdgeFailureClass | undefined, status?: number): AnswerResult => ({
  success: false,
  title: '',
  answer: '',
  say: '',
  sections: [],
  status,
  errorClass,
})

/** Has the backend answer an ask in words. */
export function createAnswerCall(deps: AnswerCallDeps) {
  async function postAnswerEdge(
    { model }: BackendIdentity,
    body: AskRequest,
    signal: AbortSignal,
  ): Promise<EdgeResponse> {
    // Answers in the form of a bridge response, so callers handle a missing bridge like any other
    // failed status.
    if (!deps.answerBridge) {
      const message = 'Answer bridge unavailable'
      return routeBridgeResponse({ ok: false, status: 503, body: { success: false, message } })
    }
    // Once the signal is aborted, any rejection is replaced by the one stop error, so callers need
    // not know the reason that was passed to abort.
    return postEdge(deps.answerBridge, { body, model }, signal).catch((error) => {
      throw signal.aborted ? stoppedError() : error
    })
  }

  return {
    postAnswerEdge,

    async callAnswerEdge(request: AnswerRequest): Promise<AnswerResult> {
      const { ask, surface = 'desktop', projectContext, recentConversation } = request
      // The stand-by signal is never aborted, so the code below can rely on having one.
      const { signal = new AbortController().signal } = request
      // Comes before the identity and context lookups, so a blocked call does none of that work.
      // Any reason other than being offline is reported as a server failure.
      const check = networkState.allowsPaidCall()
      if (!check.ok) return failure(check.reason === 'offline' ? 'offline' : 'server')
      const identity = await deps.resolveIdentity()
      if (!identity) return failure('auth')

      // Only the empty string excludes the tray; leaving the field out reads it.
      const readsTray = request.attachments !== ''
      // A failed memory lookup only costs the personal context. A rejection from fetchAttached
      // would reject the whole call, so that function has to handle its own errors.
      const [attached, personal] = await Promise.all([
        readsTray ? deps.fetchAttached() : NOTHING_ATTACHED,
        deps.personalContextForAsk(ask).catch(() => undefined),
      ])
      // The memory fields are spread last, so a field of the same name would replace one set
      // above.
      const body = {
        ask,
        surface,
        now: nowLine(),
        projectContext,
        recentConversation,
        attached,
        ...(await deps.legacyMemoryFields(ask, personal)),
      }
      const { cls, response } = await runEdgeCall({
        send: () => postAnswerEdge(identity, body, signal),
        signal,
      })
      if (cls) return failure(cls, response?.status)
      // Without a response the reply is undefined, which fails the check below and ends as a
      // failure.
      const reply = await response?.json()
      const answer = AnswerReply.safeParse(reply).data
      const status = response?.status
      // Reached even with status 200: a body of { success: false, error: 'rate_limited' } is no
      // answer and is classed as 'rate-limit'.
      if (!answer) return failure(classifyEdgeFailure({ status, body: reply }), status)
      // Runs only after a valid answer, so a failed ask leaves the attachments in place for
      // another try. An ask that did not read the tray must not empty it.
      if (readsTray && !request.keepAttachedTray) deps.clearAttachments()
      return { ...answer, status }
    },
  }
}
