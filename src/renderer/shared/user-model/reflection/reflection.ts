import type { ReflectionRequest } from '../../../../shared/backend/protocol/reflection.ts'
import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { REFLECT_LIMITS } from '../../../../shared/user-model/reflect-limits.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { PageStorage } from '../../memory/store/backing.ts'
import type { SessionTurn } from '../../work-sessions/session.ts'
import type { PageUserModel, UserModelDeps } from '../page-user-model.ts'
import { helpAreaText, OutcomeLog, outcomeStatus } from './outcomes.ts'
import { reflectRequest, type ThreadTurn } from './request.ts'
import { createReflectionSender } from './sender.ts'

const MINUTE_MS = 60_000
export const REFLECT_IDLE_MS = 10 * MINUTE_MS
export const REFLECT_NIGHTLY_MS = 24 * 60 * MINUTE_MS
export const REFLECT_FAIL_BASE_MS = 10 * MINUTE_MS
const REFLECT_FAIL_MAX_MS = 6 * 60 * MINUTE_MS
const REFLECT_MIN_GAP_MS = 5 * MINUTE_MS
const REFLECT_MIN_USER_TURNS = 3
const NIGHTLY_KEY = PAGE_KEYS.learntAt.at

export type NotedTurn = Pick<SessionTurn, 'prompt' | 'outcome' | 'ok' | 'app' | 'route' | 'at'> & {
  sessionId: string
}

interface UserModelThread {
  sessionId: string
  turns: ThreadTurn[]
  userTurns: number
  /** The value of `userTurns` when the thread last started a reflection. */
  reflectedAt: number
  owner?: string
}

interface ReflectionDeps extends UserModelDeps {
  userModel: PageUserModel
  storage: PageStorage
  isOnline(): boolean
}

/** Learns goals, tasks and help areas from finished asks. An account change or a wipe voids a pass that is under way. */
export class Reflection {
  readonly #deps: ReflectionDeps
  readonly #outcomes: OutcomeLog
  readonly #send: ReturnType<typeof createReflectionSender>
  readonly #unsubscribe: () => void
  readonly #retiredSessions = new Set<string>()
  #thread: UserModelThread | null = null
  #idleTimer: ReturnType<typeof setTimeout> | undefined
  #inFlight: Promise<void> | null = null
  #lastStartAt = Number.NEGATIVE_INFINITY
  #failures = { streak: 0, until: 0 }

  constructor(deps: ReflectionDeps) {
    this.#deps = deps
    this.#outcomes = new OutcomeLog(deps.storage)
    this.#send = createReflectionSender(deps.bridge.userModelReflect)
    this.#unsubscribe = deps.userModel.onWipeSeen((wipedAt) => this.#forgetBefore(wipedAt))
  }

  noteUserModelTurn(turn: NotedTurn): void {
    try {
      if (!this.#deps.learningEnabled()) this.#forgetLearning()
      else if (!this.#retiredSessions.has(turn.sessionId)) this.#note(turn)
    } catch (error) {
      console.warn(`[jarn-user-model] turn not noted: ${messageOf(error)}`)
    }
  }

  /** `why` goes into the log. The thread stays, for later turns of its session. */
  endThread(why: string): void {
    clearTimeout(this.#idleTimer)
    const thread = this.#thread
    if (!thread || thread.userTurns - thread.reflectedAt < REFLECT_MIN_USER_TURNS) return
    if (this.#runReflection('thread_end', why, thread.userTurns)) thread.reflectedAt = thread.userTurns
  }

  /** No later turn of the current thread's session or of the given ones is noted. */
  resetUserModelForAccount(retiredSessionIds: readonly string[]): void {
    for (const id of [...retiredSessionIds, this.#thread?.sessionId]) if (id) this.#retiredSessions.add(id)
    this.#inFlight = null
    this.#failures = { streak: 0, until: 0 }
    this.#forgetLearning()
    this.#deps.userModel.resetForAccount()
  }

  /** Learns nothing more from the asks so far, because the user has had some of them deleted. */
  forgetAsks(): void {
    this.#outcomes.empty()
    if (this.#thread) this.#thread.turns = []
  }

  dispose(): void {
    clearTimeout(this.#idleTimer)
    this.#unsubscribe()
  }

  #note({ sessionId, prompt, outcome, ok, app, route, at }: NotedTurn): void {
    if (this.#thread?.sessionId !== sessionId) {
      this.endThread('new thread')
      this.#thread = { sessionId, turns: [], userTurns: 0, reflectedAt: 0 }
      void this.#claimOwner(this.#thread, at)
    }
    const thread = this.#thread
    const said: ThreadTurn[] = [
      { role: 'user', text: prompt, at },
      { role: 'jarn', text: outcome, at },
    ]
    thread.turns = [...thread.turns, ...said.filter(({ text }) => text)].slice(-REFLECT_LIMITS.turns)
    thread.userTurns++

    const status = outcomeStatus(ok, outcome)
    const place = presentFields({ app, route })
    this.#outcomes.add({ ask: prompt, status, ...place, at })
    if (status === 'failed' || status === 'gave_up')
      void this.#deps.userModel.applyUserModelOps([
        { op: 'add', kind: 'help_area', text: helpAreaText(app, route), source: 'activity', ...place },
      ])
    clearTimeout(this.#idleTimer)
    this.#idleTimer = setTimeout(() => this.endThread('idle'), REFLECT_IDLE_MS)
    this.#maybeNightly(at)
  }

  async #claimOwner(thread: UserModelThread, since: number): Promise<void> {
    const { userModel, currentAccount } = this.#deps
    const epoch = userModel.accountEpoch
    const account = await currentAccount().catch(() => null)
    if (!account || epoch !== userModel.accountEpoch) return
    thread.owner = account
    this.#outcomes.claim(account, since)
  }

  /** The first noted turn only starts the clock. */
  #maybeNightly(now: number): void {
    const { storage } = this.#deps
    const last = Number(storage.getItem(NIGHTLY_KEY))
    const { size } = this.#outcomes
    const isDue = now - last >= REFLECT_NIGHTLY_MS && size >= REFLECT_MIN_USER_TURNS
    if (!last || (isDue && this.#runReflection('nightly', 'daily catch-up', size)))
      storage.setItem(NIGHTLY_KEY, String(now))
  }

  /** Returns whether a pass started. */
  #runReflection(reason: ReflectionRequest['reason'], why: string, outcomeCount: number): boolean {
    const { learningEnabled, isOnline } = this.#deps
    const notBefore = Math.max(this.#lastStartAt + REFLECT_MIN_GAP_MS, this.#failures.until)
    if (!learningEnabled() || this.#inFlight || !isOnline() || Date.now() < notBefore) return false
    this.#lastStartAt = Date.now()
    const pass = this.#reflect(reason, why, outcomeCount).finally(() => {
      if (this.#inFlight === pass) this.#inFlight = null
    })
    this.#inFlight = pass
    return true
  }

  async #reflect(reason: ReflectionRequest['reason'], why: string, outcomeCount: number): Promise<void> {
    const { userModel, learningEnabled, currentAccount } = this.#deps
    const { accountEpoch, wipeSeen: wipedAt } = userModel
    const model = userModel.currentUserModel()
    const { turns = [], owner } = this.#thread ?? {}
    // Read now: the turn that ended the thread is added before the account is known.
    const ownOutcomes = owner === undefined ? undefined : this.#outcomes.of(owner)
    const isSameAccount = () => accountEpoch === userModel.accountEpoch
    async function validAccount(): Promise<string | null> {
      const account = await currentAccount().catch(() => null)
      return isSameAccount() && wipedAt === userModel.wipeSeen && learningEnabled() ? account : null
    }

    const account = await validAccount()
    if (!account || (owner ?? account) !== account) return
    const afterWipe = ({ at }: { at: number }) => at > wipedAt
    const outcomes = (ownOutcomes ?? this.#outcomes.of(account)).slice(-outcomeCount)
    const request = reflectRequest(reason, turns.filter(afterWipe), outcomes.filter(afterWipe), model)
    if (request.thread.length + request.outcomes.length === 0) return
    console.log(`[jarn-user-model] reflecting (${why}): ${request.thread.length} turns`)
    const { status, ops } = await this.#send(request, model, { account, wipedAt })

    const streak = status === 'failed' ? this.#failures.streak + 1 : 0
    const waitMs = streak && Math.min(REFLECT_FAIL_MAX_MS, REFLECT_FAIL_BASE_MS * 2 ** streak)
    if (isSameAccount()) this.#failures = { streak, until: Date.now() + waitMs }
    if (ops.length === 0) return
    if ((await validAccount()) === account) await userModel.applyUserModelOps(ops, wipedAt)
    else
      console.log(
        '[jarn-user-model] reflection discarded: the account changed or memory was wiped while it ran',
      )
  }

  #forgetBefore(wipedAt: number): void {
    this.#outcomes.forgetBefore(wipedAt)
    const thread = this.#thread
    if (!thread) return
    thread.turns = thread.turns.filter(({ at }) => at > wipedAt)
    thread.userTurns = thread.turns.filter(({ role }) => role === 'user').length
    thread.reflectedAt = 0
  }

  #forgetLearning(): void {
    clearTimeout(this.#idleTimer)
    this.#thread = null
    this.#outcomes.clear()
  }
}
