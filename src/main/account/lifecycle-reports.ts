import type {
  LifecycleEvent,
  LifecycleRequest,
  MarketingConsent,
} from '../../shared/backend/protocol/attribution.ts'
import { textOr } from '../../shared/util/json.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { storedAttributionId } from './attribution.ts'
import type { SupabaseAuth } from './auth-client.ts'
import { postFunction } from './edge-post.ts'
import { type AuthUser, readJson } from './session.ts'

const CANDIDATE_KEY = 'jarn_signup_candidate'
const FLUSH_EVERY_MS = 5 * 60_000
const SEND_TIMEOUT_MS = 10_000

/** A sign-up that awaits e-mail confirmation. Times are in ms. */
interface SignupCandidate {
  userId: string
  started: number
  finished: number
}

type Send = (event: LifecycleEvent) => Promise<{ accepted: boolean; event_id?: string }>

/** Keeps the events until they are acknowledged. Its operations never throw. */
export interface LifecycleQueue {
  initialize(): Promise<void>
  captureSignup(
    user: { id: string; created_at?: string },
    flowStartedAt: number,
    flowFinishedAt: number,
  ): Promise<void>
  flush(): Promise<void>
}

export interface LifecycleOptions {
  config: DesktopConfig
  auth: Pick<SupabaseAuth, 'getCurrentSession'>
  createQueue(send: Send): LifecycleQueue
  readMarketingConsent(): Promise<MarketingConsent>
  /** Settles once the user's choice at the first start is known. */
  consentSettled?(): Promise<unknown>
}

/** Reports the install's first start and its sign-ups to the backend. */
export function createLifecycleReports(storage: Pick<SealedKeyValueStore, 'get' | 'set'>) {
  let queue: LifecycleQueue | undefined
  let flushes: NodeJS.Timeout | undefined
  /** True while the sender reads the session, which may refresh it. */
  let reading = false

  return {
    async initializeDesktopLifecycle({
      config,
      auth,
      createQueue,
      readMarketingConsent,
      consentSettled,
    }: LifecycleOptions): Promise<void> {
      clearInterval(flushes)
      const send: Send = async (event) => {
        await consentSettled?.().catch(() => {})
        reading = true
        const session = await auth.getCurrentSession().finally(() => {
          reading = false
        })
        if (!session || (event.user_id !== undefined && event.user_id !== session.user.id))
          return { accepted: false }
        const [marketing_consent, attribution_id] = await Promise.all([
          readMarketingConsent(),
          storedAttributionId(storage),
        ])
        const response = await postFunction(
          config,
          'desktop-lifecycle',
          { ...event, marketing_consent, attribution_id } satisfies LifecycleRequest,
          { token: session.access_token, timeoutMs: SEND_TIMEOUT_MS },
        )
        const { status, event_id } = (await readJson(response)) ?? {}
        if (!response.ok) return { accepted: false }
        return { accepted: status === 'recorded', event_id: textOr(event_id, undefined) }
      }
      try {
        queue = createQueue(send)
        await queue.initialize()
        void queue.flush()
        flushes = setInterval(() => void queue?.flush(), FLUSH_EVERY_MS).unref()
      } catch {
        // The next start tries again.
      }
    },

    /** Called for every stored session. The first one after a sign-up completes that sign-up. */
    async recordDesktopAuth(user: AuthUser, started?: number, finished = Date.now()): Promise<void> {
      if (!queue) return
      // With a token that always needs refreshing, each flush would otherwise start the next.
      const fromFlush = reading && started === undefined
      try {
        const candidate = (await storage.get(CANDIDATE_KEY)) as SignupCandidate | undefined
        const flow = candidate?.userId === user.id ? candidate : { started, finished }
        const { id, created_at } = user
        if (flow.started !== undefined)
          await queue.captureSignup({ id, created_at }, flow.started, flow.finished)
        if (!fromFlush) await queue.flush()
      } catch {
        // The sign-in continues without the report.
      }
    },

    async rememberDesktopSignupCandidate(userId: string, started: number, finished: number): Promise<void> {
      const candidate: SignupCandidate = { userId, started, finished }
      await storage.set(CANDIDATE_KEY, candidate).catch(() => {})
    },
  }
}
