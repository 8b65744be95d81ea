import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { releaseAll } from '../../../shared/util/release-all.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { followSessions } from '../../shared/bridge/agent-sessions.ts'
import type { PageStorage } from '../../shared/memory/store/backing.ts'
import type { GuideController } from '../controller/guide-controller.ts'
import type { QueuedDeliveries } from '../delivery/queue/queued-deliveries.ts'
import { ATTENTION_GAP_MS, AttentionScan } from './attention-scan.ts'
import { type DelegatedTask, DelegatedTaskStore } from './delegated-task.ts'
import { attentionFacts, nextStepLine } from './facts.ts'
import { detectHandoffs, isDelegationAsk, type Prompts } from './handoffs.ts'
import { canOfferSessionNext, nextStepFacts, OFFER_MS, recommendNextStep } from './next-step.ts'
import { reconcileDelegatedTasks, turnState } from './reconcile.ts'

const DELEGATED_HANDOFF_WINDOW_MS = 3 * 60_000
const FACTS_WAIT_MS = 3500

interface CodingAgentsDeps {
  jarn: Pick<
    Window['jarn'],
    'getAgentSessions' | 'getDevServers' | 'getWorkContext' | 'loop' | 'onAgentSessions'
  >
  storage: PageStorage
  /** Undefined until it is known. */
  account(): string | null | undefined
  controller: Pick<GuideController, 'task' | 'offers' | 'onAccountReset'>
  queued: Pick<QueuedDeliveries, 'sayDelegated' | 'parkDelegated' | 'flushDelegatedAnnouncements'>
}

/** Follows the coding agents' sessions: says what became of delegated work, and who waits for the user. */
export function mountCodingAgents({ jarn, storage, account, controller, queued }: CodingAgentsDeps) {
  const { task, offers } = controller
  const tasks = new DelegatedTaskStore(storage, account)
  const attention = new AttentionScan()
  let latest: AgentSession[] | null = null
  let attentionTimer: ReturnType<typeof setTimeout> | undefined
  let prompts: Prompts | null = null
  let states: ReadonlyMap<string, AgentSession['state']> | null = null
  let lastAskAt = Number.NEGATIVE_INFINITY
  /** When the agent loop last worked with a session. */
  let sessionStepAt = Number.NEGATIVE_INFINITY
  let offered: { sessionId: string; updatedAt: number; ask: string } | null = null
  const offeredIds = new Set<string>()

  const isRecent = (at: number) => Date.now() - at <= DELEGATED_HANDOFF_WINDOW_MS

  function announce(kind: 'done' | 'awaiting_input', facts: string, sessionId: string): void {
    if (!queued.sayDelegated(kind, facts, sessionId)) queued.parkDelegated(kind, facts, sessionId)
  }

  function noteHandoffs(sessions: AgentSession[]): void {
    const found = detectHandoffs(prompts, sessions)
    prompts = found.prompts
    const intent = task.userAsk
    if (!intent || !isRecent(lastAskAt) || !(isDelegationAsk(intent) || isRecent(sessionStepAt))) return
    for (const { sessionId, lastUserAsk, projectName, projectPath } of found.handoffs) {
      if (tasks.isTrackedElsewhere(intent, sessionId)) {
        console.log(
          `[jarn-delegated] ${sessionId.slice(0, 8)} skipped: this ask is already tracked on another session`,
        )
        continue
      }
      tasks.register({ sessionId, intent, handoff: lastUserAsk, projectName, projectPath })
      console.log(`[jarn-delegated] following ${projectName || sessionId.slice(0, 8)}`)
    }
  }

  function withdrawOffer(): void {
    if (offered) offers.clearSessionNext(offered.ask)
    offered = null
  }

  /** Makes at most one offer for each list, and returns it. */
  async function offerNextStepFor(finished: readonly AgentSession[]) {
    const [devServers, work] = await Promise.all([
      settledWithin(jarn.getDevServers, FACTS_WAIT_MS, []),
      settledWithin(jarn.getWorkContext, FACTS_WAIT_MS, undefined),
    ])
    for (const session of finished) {
      const { sessionId, updatedAt } = session
      if (!canOfferSessionNext(latest ?? [], sessionId, updatedAt)) continue
      const step = recommendNextStep(nextStepFacts(session, work, devServers))
      if (!step) continue
      offeredIds.add(sessionId)
      if (!offers.offerSessionNext(step)) continue
      const offer = { sessionId, updatedAt, ask: step.ask }
      offered = offer
      setTimeout(() => offered === offer && withdrawOffer(), OFFER_MS)
      return { sessionId, label: step.label }
    }
    return undefined
  }

  function announceWaiting(sessions: readonly AgentSession[], tracked: readonly DelegatedTask[]): void {
    const trackedIds = tracked.map(({ sessionId }) => sessionId)
    const waiting = attention.next(sessions, trackedIds)
    if (!waiting) return
    announce('awaiting_input', attentionFacts(waiting), waiting.sessionId)
    // Another one that waits already may send no further list.
    clearTimeout(attentionTimer)
    attentionTimer = setTimeout(() => announceWaiting(latest ?? [], tasks.read()), ATTENTION_GAP_MS)
  }

  function handleAgentSessions(sessions: AgentSession[]): void {
    latest = sessions
    if (offered && !canOfferSessionNext(sessions, offered.sessionId, offered.updatedAt)) withdrawOffer()
    noteHandoffs(sessions)

    const previous = tasks.read()
    const { tasks: current, announce: news } = reconcileDelegatedTasks(previous, sessions)
    if (JSON.stringify(current) !== JSON.stringify(previous)) tasks.write(current)
    queued.flushDelegatedAnnouncements()
    announceWaiting(sessions, current)

    const before = states
    states = new Map(sessions.map((session) => [session.sessionId, turnState(session)]))
    const finished = sessions.filter(
      ({ sessionId }) =>
        states?.get(sessionId) === 'done' &&
        before?.get(sessionId) === 'working' &&
        !offeredIds.has(sessionId),
    )
    const offering =
      finished.length > 0 &&
      offerNextStepFor(finished).catch((error) => void console.warn('[jarn-nextstep] skipped', error))
    const user = account()
    for (const { kind, facts, sessionId } of news) {
      if (kind !== 'done' || !offering) {
        announce(kind, facts, sessionId)
        continue
      }
      // A yes runs the offered step, so the user hears of it with the end of the work.
      void offering.then((offer) => {
        const step = offer?.sessionId === sessionId ? `\n${nextStepLine(offer.label)}` : ''
        if (account() === user) announce(kind, facts + step, sessionId)
      })
    }
  }

  const release = releaseAll(
    task.onBegin(() => {
      lastAskAt = Date.now()
    }),
    jarn.loop.onEvent((event) => {
      if (event.kind === 'step' && event.tool === 'session' && /verified/.test(event.state))
        sessionStepAt = Date.now()
    }),
    followSessions(jarn, (sessions) => {
      try {
        handleAgentSessions(sessions.filter(({ hostedByJarn }) => !hostedByJarn))
      } catch (error) {
        console.warn('[jarn-delegated] push ignored', error)
      }
    }),
    controller.onAccountReset(() => {
      withdrawOffer()
      // What the former user asked is no task of the next one.
      lastAskAt = Number.NEGATIVE_INFINITY
    }),
    withdrawOffer,
    () => clearTimeout(attentionTimer),
  )
  return {
    /** Null until the main process has sent the list. */
    agentSessions: () => latest,
    release,
  }
}
