/*
 * Keeps a small persistent queue of one-time events: the first launch, and signups completed in
 * this app. The whole state is one stored object that the operations read, change and write back,
 * so they run strictly one after another. `initialize` creates it and must come before the others,
 * which do nothing without it. `captureSignup` adds an event, and `flush` sends the pending ones
 * and moves them to the completed or expired ids.
 */
import type { LifecycleEvent } from '../../../shared/backend/protocol/attribution.ts'
import type { LifecycleQueue } from '../../account/lifecycle-reports.ts'
import type { AnalyticsStorage } from '../../telemetry/analytics/client.ts'

const STATE_KEY = 'desktopLifecycleV1'
/** An install with one of these keys predates this queue, so its first launch was not recorded. */
const OLDER_INSTALL_KEYS = ['jarn_distinct_id', 'installTracked', 'installPending', 'onboardingCompleted']
const PENDING_MAX = 20
const SETTLED_MAX = 100
/**
 * The longest a sign-in may take, from start to finish, for a new account to count as its signup.
 */
const FLOW_MAX_MS = 30 * 60_000
/**
 * Applies twice: to an account's age when its signup is captured, and to a pending event's age
 * when it is flushed.
 */
const AGE_MAX_MS = 7 * 24 * 60 * 60_000

interface LifecycleState {
  initialized: true
  client_id: string
  /** Oldest first. */
  pending: LifecycleEvent[]
  /** The ids of acknowledged events, and of those that grew too old to be sent. */
  completed: string[]
  expired?: string[]
}

interface LifecycleQueueDeps {
  storage: Pick<AnalyticsStorage, 'get' | 'set'>
  now(): number
  uuid(): string
  appVersion: string
  send(event: LifecycleEvent): Promise<{ accepted: boolean; event_id?: string }>
}

/**
 * Drops the oldest ids beyond the limit, so the stored state cannot grow without end.
 */
const append = (ids: readonly string[] = [], id: string) => [...ids, id].slice(-SETTLED_MAX)
const isoTime = (ms: number) => new Date(ms).toISOString()

/** Delivers the one-time events of an install or an account to the backend, each exactly once. */
export function createDesktopLifecycle(deps: LifecycleQueueDeps): LifecycleQueue {
  const { storage, now, uuid, appVersion, send } = deps
  let last = Promise.resolve()

  /** Operations run one at a time. A failed one leaves the last stored state. */
  function inTurn(operation: () => Promise<void>): Promise<void> {
    // Catching here keeps the chain going after a failure; it also means that callers are not told
    // of one.
    last = last.then(operation).catch(() => {})
    return last
  }

  async function readState(): Promise<LifecycleState | undefined> {
    const stored = await storage.get(STATE_KEY)
    if (stored === undefined) return undefined
    const state = stored as LifecycleState | null
    // Throwing, rather than returning undefined, keeps `initialize` from taking a damaged state
    // for a new install and overwriting it.
    if (state?.initialized !== true || !Array.isArray(state.pending) || !Array.isArray(state.completed))
      throw new Error('invalid lifecycle state')
    return state
  }

  const save = (state: LifecycleState) => storage.set(STATE_KEY, state)

  function newClientId(): string {
    // Twelve hex digits are 48 bits, which a number holds exactly. An id that begins 00000000-00ff
    // gives 255, followed by a dot and the time in seconds.
    const random = Number.parseInt(uuid().replaceAll('-', '').slice(0, 12), 16)
    return `${random}.${Math.floor(now() / 1000)}`
  }

  async function initialize(): Promise<void> {
    const state = await readState()
    if (state) {
      if (!state.client_id) await save({ ...state, client_id: newClientId() })
      return
    }
    const marks = await Promise.all(OLDER_INSTALL_KEYS.map((key) => storage.get(key)))
    const client_id = newClientId()
    const launch: LifecycleEvent = {
      event_name: 'desktop_first_launch',
      event_id: `launch-${uuid()}`,
      client_id,
      occurred_at: isoTime(now()),
      app_version: appVersion,
    }
    // A stored `false` still shows that the app ran before.
    const isFirst = marks.every((mark) => mark === undefined || mark === null)
    // Saved for an older install too, with nothing pending, so that the question is settled once.
    await save({ initialized: true, client_id, pending: isFirst ? [launch] : [], completed: [] })
  }

  async function captureSignup(
    { id, created_at = '' }: { id: string; created_at?: string },
    started: number,
    finished = now(),
  ): Promise<void> {
    // A missing or malformed date gives NaN, which fails the comparisons below, so no signup is
    // recorded.
    const created = Date.parse(created_at)
    // The account must have been created during the sign-in. For one that ran from minute 0 to 10,
    // creation at minute 5 counts; at minute -1 the account already existed, and at minute 11 it
    // came too late.
    const isSignup =
      Boolean(id) &&
      started <= created &&
      created <= finished &&
      finished <= now() &&
      finished - started <= FLOW_MAX_MS &&
      now() - created <= AGE_MAX_MS
    if (!isSignup) return
    const state = await readState()
    const event_id = `signup-${id}`
    if (!state || state.pending.length >= PENDING_MAX) return
    // The id derives from the account, so a repeated call is recognised. Expired ids need no look:
    // such an account is past the age limit above.
    if (state.completed.includes(event_id) || state.pending.some((event) => event.event_id === event_id))
      return
    const signup: LifecycleEvent = {
      event_name: 'desktop_signup_completed',
      event_id,
      user_id: id,
      client_id: state.client_id,
      occurred_at: isoTime(created),
      flow_started_at: isoTime(started),
      flow_finished_at: isoTime(finished),
      app_version: appVersion,
    }
    await save({ ...state, pending: [...state.pending, signup] })
  }

  async function flush(): Promise<void> {
    let state = await readState()
    // Loops over the list as it was read, while `state` moves on to shorter copies.
    for (const event of state?.pending ?? []) {
      const isOld = now() - Date.parse(event.occurred_at) > AGE_MAX_MS
      if (!isOld) {
        const reply = await send(event).catch(() => undefined)
        // Without an acknowledgement of this very id the event stays pending for the next flush,
        // and the loop goes on to the one after it.
        if (!reply?.accepted || reply.event_id !== event.event_id) continue
      }
      const settled: LifecycleState = state!
      state = {
        ...settled,
        pending: settled.pending.filter((other) => other !== event),
        ...(isOld
          ? { expired: append(settled.expired, event.event_id) }
          : { completed: append(settled.completed, event.event_id) }),
      }
      // Saved after each settled event, so that a failure further on does not cause the earlier
      // ones to be sent again.
      await save(state)
    }
  }

  return {
    initialize: () => inTurn(initialize),
    // When `finished` is left out, its default is the time at which the operation gets its turn,
    // not the time of the call.
    captureSignup: (user, started, finished) => inTurn(() => captureSignup(user, started, finished)),
    flush: () => inTurn(flush),
  }
}
