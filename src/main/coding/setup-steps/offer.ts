import type { AgentSession, CodingAgent } from '../../../shared/coding/live-work.ts'
import { SETUP_CHOICES, type SetupStep } from '../../../shared/coding/setup-steps.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { track } from '../../telemetry/analytics/track.ts'
import type { ExtractedSteps } from './extract-steps.ts'
import type { AgentFinalReply } from './final-reply.ts'
import { offerLine, stepPhrase } from './phrases.ts'
import type { SetupQuestions } from './questions.ts'
import { setupReplyOf } from './replies.ts'
import { prefilterSetupSteps } from './setup-list.ts'

const FRESH_MS = 10 * 60_000
const MIN_GAP_MS = 2 * 60_000
const TYPING_WAIT_MAX_MS = 60_000
const TYPING_RETRY_MS = 3000
const OFFER_HOLD_MS = 60_000
const PICK_HOLD_MS = 45_000
/** The island's call for attention can wait this long for the decision. */
const DECIDE_MAX_MS = 5000
const CLAIM_MS = 30_000
const SEEN_MAX = 200

export interface OfferDeps {
  now(): number
  questions: SetupQuestions
  readReply(session: AgentSession): Promise<AgentFinalReply | null>
  userTyping(): boolean
  extract(agent: CodingAgent, reply: string): Promise<ExtractedSteps>
  findSession(sessionId: string): AgentSession | undefined
  run(
    session: AgentSession,
    reply: AgentFinalReply,
    steps: readonly SetupStep[],
    signal: AbortSignal,
  ): Promise<void>
  log(line: string): void
}

const { doAll, pick, notNow, include, skip } = SETUP_CHOICES

/** Offers to do the steps that a coding agent has left the user, once for each of its replies. */
export function createSetupOffers(deps: OfferDeps) {
  const { now, questions, log } = deps
  const seen = new Map<string, true>()
  const noted = new Map<string, true>()
  const waitingSince = new Map<string, number>()
  const offeredAt = new Map<string, number>()
  /** The state of each session whose reply is decided, so that its transcript isn't read again. */
  const decided = new Map<string, number>()
  /** Each settles once it is known whether the session's reply goes on to an offer. */
  const gates = new Map<string, Promise<void>>()
  const decisions = new Map<string, Promise<boolean>>()
  let engaged = false
  let lastOfferAt = Number.NEGATIVE_INFINITY
  let lastSessions: readonly AgentSession[] = []
  let retryTimer: NodeJS.Timeout | undefined
  /** Aborted when the account changes. */
  let account = new AbortController()

  function eligible({ agent, state, turnEnded, hostedByJarn, updatedAt }: AgentSession): boolean {
    if (hostedByJarn || now() - updatedAt > FRESH_MS) return false
    return agent === 'codex' ? state === 'done' : turnEnded
  }

  function logOnce(key: string, line: string): void {
    if (noted.has(key)) return
    setNewest(noted, key, true, SEEN_MAX)
    log(line)
  }

  /** The sessions are reported only when they change, which one that waits for the user may never do. */
  function scheduleRetry(): void {
    const gapLeft = lastOfferAt + MIN_GAP_MS - now()
    retryTimer ??= setTimeout(
      () => {
        retryTimer = undefined
        observe(lastSessions)
      },
      Math.max(TYPING_RETRY_MS, gapLeft),
    ).unref()
  }

  /** Whether the reply must wait for another moment. */
  function mustWait(key: string): boolean {
    if (engaged || now() - lastOfferAt < MIN_GAP_MS) {
      const why = engaged
        ? 'an earlier setup offer or run is still going'
        : 'an offer was made under 2 minutes ago'
      logOnce(key, `reply not offered yet: ${why}`)
      if (!engaged) scheduleRetry()
      return true
    }
    if (!deps.userTyping()) return false
    const since = waitingSince.get(key) ?? now()
    setNewest(waitingSince, key, since, SEEN_MAX)
    logOnce(
      key,
      `reply waiting: the user is active; it goes up within ${Math.round(TYPING_WAIT_MAX_MS / 1000)}s`,
    )
    if (now() - since >= TYPING_WAIT_MAX_MS) return false
    scheduleRetry()
    return true
  }

  async function consider(session: AgentSession, gated: () => void): Promise<void> {
    const { agent, sessionId, updatedAt } = session
    if (!eligible(session) || decided.get(sessionId) === updatedAt) return
    const { signal } = account
    const reply = await deps.readReply(session)
    if (signal.aborted || !reply || now() - reply.at > FRESH_MS) return
    const key = `${agent}:${sessionId}:${reply.key}`
    if (seen.has(key)) return setNewest(decided, sessionId, updatedAt, SEEN_MAX)
    if (mustWait(key)) return
    waitingSince.delete(key)
    setNewest(seen, key, true, SEEN_MAX)
    const { pass, reason, steps } = prefilterSetupSteps(reply.text)
    if (!pass) {
      if (reason !== 'empty' && reason !== 'code-only')
        log(`reply not offered: prefilter ${reason} (${steps} step line(s))`)
      return
    }
    const decision = Promise.withResolvers<boolean>()
    setNewest(decisions, sessionId, decision.promise, SEEN_MAX)
    engaged = true
    gated()
    try {
      await offer(session, reply, signal, decision.resolve)
    } finally {
      engaged = false
      scheduleRetry()
      decision.resolve(false)
    }
  }

  async function offer(
    session: AgentSession,
    reply: AgentFinalReply,
    signal: AbortSignal,
    decide: (offered: boolean) => void,
  ): Promise<void> {
    const { agent, sessionId } = session
    const found = await deps.extract(agent, reply.text)
    if (signal.aborted) return
    if (!found.ok) return log(`extraction ${found.reason}`)
    const doable = found.steps.filter((step) => step.doable)
    log(`${agent} reply: ${found.steps.length} steps, ${doable.length} doable`)
    const current = deps.findSession(sessionId)
    if (doable.length === 0 || (current && !eligible(current))) return

    lastOfferAt = now()
    setNewest(offeredAt, sessionId, lastOfferAt, SEEN_MAX)
    decide(true)
    track('setup_steps_offered', { agent, count: found.steps.length, doable: doable.length })
    const declined = (reason: string) =>
      track('setup_steps_declined', { agent, count: found.steps.length, reason })

    const { value: mode, why } = await askWhether(agent, found.steps, doable.length)
    if (mode !== 'all' && mode !== 'pick')
      return declined(why === 'timeout' ? 'timeout' : why === 'unclaimed' ? 'other_ask' : 'not_now')
    const chosen = mode === 'all' ? doable : await pickSteps(doable)
    if (signal.aborted) return
    if (chosen.length === 0) return declined('not_now')
    track('setup_steps_accepted', { agent, count: chosen.length, mode })
    await deps.run(session, reply, chosen, signal)
  }

  function askWhether(agent: CodingAgent, steps: readonly SetupStep[], doable: number) {
    const choices = [doAll, pick, notNow]
    const question = { text: offerLine(agent, steps), choices, holdMs: OFFER_HOLD_MS }
    const work = doable === 1 ? 'it' : `the ${doable} steps`
    return questions.question<'all' | 'pick' | 'no'>(question, (reply) => {
      const meant = setupReplyOf(reply, choices)
      if (meant === 'yes')
        return { value: 'all', line: `On it. I will work through ${work} in the background.` }
      if (meant === 'no') return { value: 'no', line: 'Okay, I will leave them to you.' }
      return meant && { value: 'pick' }
    })
  }

  /** Anything but an answer ends the picking with what was chosen so far. */
  async function pickSteps(doable: readonly SetupStep[]): Promise<SetupStep[]> {
    const chosen: SetupStep[] = []
    const choices = [include, skip]
    for (const [index, step] of doable.entries()) {
      const text = `Step ${index + 1} of ${doable.length}: ${stepPhrase(step, 120)}. Include it?`
      const { value, why } = await questions.question({ text, choices, holdMs: PICK_HOLD_MS }, (reply) => {
        const meant = setupReplyOf(reply, choices)
        return meant && { value: meant === 'yes' }
      })
      if (why !== 'answer') break
      if (value) chosen.push(step)
    }
    return chosen
  }

  function observe(sessions: readonly AgentSession[]): void {
    lastSessions = sessions
    for (const session of sessions) {
      const gate = Promise.withResolvers<void>()
      setNewest(gates, session.sessionId, gate.promise, SEEN_MAX)
      consider(session, gate.resolve)
        .catch((error) => log(`a reply could not be looked at: ${error}`))
        .finally(gate.resolve)
    }
  }

  async function isClaimed(sessionId: string, capMs: number): Promise<boolean> {
    await settledWithin(gates.get(sessionId), capMs, undefined)
    const offered = await settledWithin(decisions.get(sessionId), capMs, false)
    const at = offeredAt.get(sessionId)
    return offered && at !== undefined && now() - at < CLAIM_MS
  }

  return {
    observe,

    /** The sessions whose end of a turn is answered by an offer, so that nothing else calls for attention. */
    async attentionClaims(sessionIds: readonly string[], capMs = DECIDE_MAX_MS): Promise<Set<string>> {
      const claims = await Promise.all(sessionIds.map((id) => isClaimed(id, capMs)))
      return new Set(sessionIds.filter((_, index) => claims[index]))
    },

    stop(): void {
      account.abort()
      account = new AbortController()
      clearTimeout(retryTimer)
      retryTimer = undefined
      lastSessions = []
    },
  }
}
