import type { ChoiceOperation, NewAddress, NewGoal } from '../../../shared/backend/protocol/user-choices.ts'
import type { EdgeProxyResult } from '../../../shared/ipc/backend.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'

/** Whom the backend answers; the main process proves it. */
export interface BackendIdentity {
  /** The user's model tier; empty when none. */
  model: string
}

/** The routes lie below the function's own path. */
export type VibeRequest =
  | { route: ''; body: ChoiceOperation }
  | { route: '/save_url'; body: NewAddress }
  | { route: '/set_goal'; body: NewGoal }
  | { route: '/urls' | '/goal'; body?: never }

export interface VibeMemoryDeps {
  /** The bridge's; absent in a page without it. */
  vibeMemory?(request: VibeRequest): Promise<EdgeProxyResult>
  resolveIdentity(): Promise<BackendIdentity | undefined>
  /** Calls back after each sign-in and sign-out. */
  onAuthChanged(callback: () => void): unknown
}

/** How long an answer is used again. */
const CACHE_MS = 5000
const VIBE_TIMEOUT_MS = 4000
const NO_PROXY: EdgeProxyResult = { ok: false, status: 503, body: {} }

/** What the backend last said of one thing. It counts for one account, and until the thing is changed. */
export interface Remembered<T> {
  readonly last: { value: T; at: number } | undefined
  /** Another one after every change of the account or the thing: an answer to an earlier call is out of date. */
  readonly version: string
  /** Does nothing when that version isn't in force any more. */
  keep(value: T, at: number, version: string): void
  forget(): void
}

type Parse<T> = (body: unknown) => T | undefined

export type VibeMemory = ReturnType<typeof createVibeMemory>

/** The backend's function that keeps the user's choices. */
export function createVibeMemory({ vibeMemory, resolveIdentity, onAuthChanged }: VibeMemoryDeps) {
  let authChanges = 0
  let accountEpoch: () => number = () => 0
  onAuthChanged(() => {
    authChanges += 1
  })

  function accountEpochNow(): number {
    try {
      const epoch = accountEpoch()
      return Number.isFinite(epoch) ? epoch : 0
    } catch {
      return 0
    }
  }

  function remember<T>(): Remembered<T> {
    let changes = 0
    let kept: { value: T; at: number; version: string } | undefined
    const version = () => [authChanges, accountEpochNow(), changes].join()
    return {
      get version() {
        return version()
      },
      get last() {
        return kept?.version === version() ? kept : undefined
      },
      keep(value, at, askedVersion) {
        if (askedVersion === version()) kept = { value, at, version: askedVersion }
      },
      forget() {
        changes += 1
      },
    }
  }

  const hasIdentity = async () => Boolean(await settledWithin(resolveIdentity, VIBE_TIMEOUT_MS, null))

  /** Null when it takes too long. */
  function vibeCall(request: VibeRequest): Promise<EdgeProxyResult | null> {
    return settledWithin(async () => vibeMemory?.(request) ?? NO_PROXY, VIBE_TIMEOUT_MS, null)
  }

  /** Null, too, when there is nobody to call for. */
  const call = async (request: VibeRequest) => ((await hasIdentity()) ? vibeCall(request) : null)

  return {
    remember,
    call,
    /** Gives what was heard last while that is fresh, and when nothing comes that can be read. */
    async read<T>(memory: Remembered<T>, request: VibeRequest, parse: Parse<T>): Promise<T | undefined> {
      if (!isFresh(memory)) {
        const { version } = memory
        const at = Date.now()
        const value = parse(bodyOf(await call(request)))
        if (value !== undefined) memory.keep(value, at, version)
      }
      return memory.last?.value
    },
    async change(memory: Remembered<unknown>, request: VibeRequest): Promise<unknown> {
      if (!(await hasIdentity())) return undefined
      memory.forget()
      const reply = await vibeCall(request)
      // Who asked meanwhile may have heard how it was before.
      memory.forget()
      return bodyOf(reply)
    },
    /** Has the account followed by a number of the page's own too, which changes with it. */
    bindAccountEpoch(read: () => number): void {
      accountEpoch = read
    },
  }
}

export function isFresh({ last }: Remembered<unknown>): boolean {
  return last !== undefined && Date.now() - last.at < CACHE_MS
}

/** Undefined unless the call went well. The page of a captive portal comes with a good status too, but without JSON. */
export function bodyOf(reply: EdgeProxyResult | null): unknown {
  return reply?.ok ? (reply.body ?? undefined) : undefined
}
