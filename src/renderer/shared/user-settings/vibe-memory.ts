import type { ChoiceOperation, NewAddress, NewGoal } from '../../../shared/backend/protocol/user-choices.ts'
import type { EdgeProxyResult } from '../../../shared/ipc/backend.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'

/** The caller's identity at the backend. The main process adds the proof. */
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
  /** The bridge's member; absent in a page without it. */
  vibeMemory?(request: VibeRequest): Promise<EdgeProxyResult>
  resolveIdentity(): Promise<BackendIdentity | undefined>
  /** Calls back after each sign-in and sign-out. */
  onAuthChanged(callback: () => void): unknown
}

/** How long an answer is cached. */
const CACHE_MS = 5000
const VIBE_TIMEOUT_MS = 4000
const NO_PROXY: EdgeProxyResult = { ok: false, status: 503, body: {} }

/** A cached backend value. It is valid for one account and until the value is changed. */
export interface Remembered<T> {
  readonly last: { value: T; at: number } | undefined
  /** Changes with the account or the value, which makes answers to earlier calls stale. */
  readonly version: string
  /** Does nothing when that version is no longer current. */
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

  /** Returns null on a timeout. */
  function vibeCall(request: VibeRequest): Promise<EdgeProxyResult | null> {
    return settledWithin(async () => vibeMemory?.(request) ?? NO_PROXY, VIBE_TIMEOUT_MS, null)
  }

  /** Also returns null when there is no identity to call for. */
  const call = async (request: VibeRequest) => ((await hasIdentity()) ? vibeCall(request) : null)

  return {
    remember,
    call,
    /** Returns the cached value while it is fresh, and when no readable answer arrives. */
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
      // Callers that read during the save may have received the old value.
      memory.forget()
      return bodyOf(reply)
    },
    /** Also tracks the account through the page's own epoch number. */
    bindAccountEpoch(read: () => number): void {
      accountEpoch = read
    },
  }
}

export function isFresh({ last }: Remembered<unknown>): boolean {
  return last !== undefined && Date.now() - last.at < CACHE_MS
}

/**
 * Returns undefined unless the call succeeded. A captive portal also answers with a success status, but
 * without JSON.
 */
export function bodyOf(reply: EdgeProxyResult | null): unknown {
  return reply?.ok ? (reply.body ?? undefined) : undefined
}
