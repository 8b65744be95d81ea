/*
 * Receives analytics messages from the pages, forwards them to the analytics client and derives
 * further events from them. `trackPageEvent` is the hub: besides tracking the event itself, it
 * detects the first ask and the first action, counts finished tasks and reports them to the
 * backend. Facts that must outlast a run are kept in storage under flags. The follow-up work is
 * not awaited, so a page's message is handled without waiting for storage or the network.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { EventProperties } from '../../../shared/analytics/events.ts'
import { type AskRoute, askRouteOf } from '../../../shared/asks/ask-words.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { asObject } from '../../../shared/util/json.ts'
import { registerDomainOn } from '../../ipc/domain-channels.ts'
import { EVERY_PAGE } from '../../ipc/own-pages.ts'
import type { AnalyticsStorage } from '../../telemetry/analytics/client.ts'
import { incrementUserProp, setUserProps } from '../../telemetry/analytics/person.ts'
import { track, trackOncePerInstall } from '../../telemetry/analytics/track.ts'
import type { BackendReports } from './backend-events.ts'
import { FIRST_TASK_COACHING_DONE_KEY, FIRST_TASK_COACHING_KEY, REAL_ASK_KEY } from './install-flags.ts'

const ONBOARDING_STARTED_SENT_KEY = 'onboardingStartedSent'
const FIRST_ASK_COMPLETED_SENT_KEY = 'firstAskCompletedSent'

interface PageEventsDeps {
  messages: MessageEndpoint
  storage: Pick<AnalyticsStorage, 'get' | 'set'>
  backend: Pick<BackendReports, 'mirrorMilestoneOnce' | 'reportTask'>
  isLiveSetupActive(): boolean
  isLiveSetupReplay(): boolean
}

const USAGE_MODES: Readonly<Partial<Record<AskRoute, string>>> = {
  answer: 'answer',
  chat: 'answer',
  clarify: 'answer',
  explain: 'teach',
  show_how: 'teach',
  teach: 'teach',
  coach: 'teach',
  tour: 'teach',
}

/** Maps a task's mode to the backend's coarse usage bucket. */
function usageModeBucket(mode: unknown): string {
  // A known route missing from the table counts as `act`: `tour` gives `teach`, `loop:do` gives
  // `act`, and a mode without a route gives `other`.
  const route = typeof mode === 'string' ? askRouteOf(mode) : undefined
  return route ? (USAGE_MODES[route] ?? 'act') : 'other'
}

const FIRST_ASK_OUTCOMES: Readonly<Record<string, string>> = {
  done: 'done',
  unverified: 'done',
  needs_input: 'stopped',
  abandoned: 'stopped',
  aborted: 'stopped',
  superseded: 'stopped',
}

/**
 * The outcome comes from a page, so just the table's own keys count: `aborted` gives `stopped`,
 * while `toString` or a missing outcome gives `failed`.
 */
const firstAskOutcome = (outcome: unknown) =>
  (typeof outcome === 'string' &&
    Object.hasOwn(FIRST_ASK_OUTCOMES, outcome) &&
    FIRST_ASK_OUTCOMES[outcome]) ||
  'failed'

/** Registers the pages' analytics ops and the events derived from them. */
export function registerPageEvents(deps: PageEventsDeps): void {
  const { messages, storage, backend, isLiveSetupActive, isLiveSetupReplay } = deps
  let markedRealAsk = false

  /** An install that finished an ask before this tracking existed has had its first one. */
  const firstAskOwed = () =>
    storage.get(REAL_ASK_KEY).then(
      (done) => done !== true,
      () => false,
    )

  // Two flags guard this event: the one set by a completed task, checked here, and the event's
  // own, which stops a repeat. If the first cannot be read, the event is left out.
  async function trackFirstAsk(outcome: string): Promise<void> {
    if (await firstAskOwed())
      trackOncePerInstall(FIRST_ASK_COMPLETED_SENT_KEY, 'first_ask_completed', { outcome })
  }

  async function markRealAsk(): Promise<void> {
    if (markedRealAsk) return
    // Set before the first write, so that a second task finishing meanwhile does not repeat the
    // writes.
    markedRealAsk = true
    try {
      await storage.set(REAL_ASK_KEY, true)
      await storage.set(FIRST_TASK_COACHING_KEY, false)
      await storage.set(FIRST_TASK_COACHING_DONE_KEY, true)
    } catch {
      // A later task tries again.
      markedRealAsk = false
    }
  }

  function trackPageEvent(event: string, props: EventProperties): void {
    // The start of the staged setup is tracked once, and for a real run, not a replay. It returns
    // in either case, so the general tracking below does not see it.
    if (event === 'onboarding_started' && props.flow === 'stage') {
      if (isLiveSetupActive() && !isLiveSetupReplay())
        trackOncePerInstall(ONBOARDING_STARTED_SENT_KEY, event, props)
      return
    }
    track(event, props)
    if (event === 'ask_ended' && !isLiveSetupActive()) void trackFirstAsk(firstAskOutcome(props.outcome))
    if (event === 'task_completed' || event === 'task_failed') {
      incrementUserProp(event === 'task_completed' ? 'tasks_run' : 'tasks_failed')
      // A failed task, or one completed within the setup, does not count as a real ask.
      if (event === 'task_completed' && !isLiveSetupActive()) void markRealAsk()
      void backend.reportTask(`desktop_${event}`, { mode: usageModeBucket(props.mode) })
    }
    if (event === 'task_started' || event === 'example_task_run') {
      // Both events share one flag, so whichever comes first decides the source that is reported.
      const source = event === 'task_started' ? 'task' : 'example'
      void backend.mirrorMilestoneOnce('desktopFirstActionSent', 'desktop_first_action', { source })
    }
  }

  registerDomainOn(messages, IPC_DOMAIN.memory, 'jarn:track', { callers: EVERY_PAGE }, (_event, request) => {
    const { event, props } = asObject(request) ?? {}
    // Messages without a usable name are dropped; properties that are not an object become empty
    // ones.
    if (typeof event === 'string' && event !== '') trackPageEvent(event, asObject(props) ?? {})
  })
  registerDomainOn(
    messages,
    IPC_DOMAIN.memory,
    'jarn:track:person',
    { callers: EVERY_PAGE },
    (_event, given) => {
      const props = asObject(given)
      if (props) setUserProps(props)
    },
  )
}
