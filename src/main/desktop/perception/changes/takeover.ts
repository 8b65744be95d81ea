import type { Takeover, TakeoverWaitResult } from '../../../../shared/ipc/perception.ts'
import { asObject, numberOr } from '../../../../shared/util/json.ts'
import { isId } from '../../helper/system-id.ts'

const TAKEOVER_LOG_MAX = 128
const TAKEOVER_WAIT_MAX_MS = 10_000

export interface TakeoverFact {
  at: number
  /** An app came to the front, or a window opened. */
  kind: 'front' | 'window'
  /** 0 when unknown. */
  pid: number
  /** The new front window is owned by another window of the app, as a dialog is. */
  owned?: boolean
  ctl?: 'window' | 'other'
  modal?: boolean
  top?: boolean
}

export interface TakeoverFeed {
  available(): boolean
  facts(): readonly TakeoverFact[]
  /** Returns an unsubscribe function. */
  onChange(listener: () => void): () => void
}

const isKnownFront = ({ kind, pid }: TakeoverFact) => kind === 'front' && pid > 0

export class TakeoverLog {
  readonly #facts: TakeoverFact[] = []
  /** The newest dropped "front" fact, so that a time before every kept fact can still be judged. */
  #base: TakeoverFact | undefined

  push(fact: TakeoverFact): void {
    if (!Number.isFinite(fact.at)) return
    this.#facts.push({ ...fact, pid: isId(fact.pid) ? fact.pid : 0 })
    const dropped = this.#facts.splice(0, this.#facts.length - TAKEOVER_LOG_MAX)
    this.#base = dropped.findLast(isKnownFront) ?? this.#base
  }

  all(): TakeoverFact[] {
    return this.#base ? [this.#base, ...this.#facts] : [...this.#facts]
  }
}

function causeOf(fact: TakeoverFact, basePid: number | undefined): Takeover['cause'] | undefined {
  if (fact.kind === 'window') {
    if (fact.ctl !== 'window') return undefined
    return fact.modal ? 'dialog' : fact.top ? 'window' : undefined
  }
  if (!basePid || !fact.pid) return undefined
  return fact.pid !== basePid ? 'front-app' : fact.owned ? 'dialog' : undefined
}

/** The first time at or after `after` at which another app or window took the screen. */
function takeoverAfter(facts: readonly TakeoverFact[], after: number, selfPid: number): Takeover | null {
  if (!Number.isFinite(after)) return null
  const others = facts.filter(({ pid }) => pid !== selfPid)
  const basePid = others.findLast((fact) => isKnownFront(fact) && fact.at <= after)?.pid
  for (const fact of others) {
    const cause = fact.at >= after && causeOf(fact, basePid)
    if (cause) return { at: fact.at, cause }
  }
  return null
}

export const hasTakenOver = (feed: TakeoverFeed, since: number, selfPid: number): boolean =>
  feed.available() && takeoverAfter(feed.facts(), since, selfPid) !== null

export function normalizeTakeoverWait(raw: unknown): { after: number; maxMs: number } | null {
  const request = asObject(raw)
  const [after, maxMs] = [numberOr(request?.after, 0), numberOr(request?.maxMs, 0)]
  if (after <= 0) return null
  return { after, maxMs: maxMs > 0 ? Math.min(maxMs, TAKEOVER_WAIT_MAX_MS) : TAKEOVER_WAIT_MAX_MS }
}

/** Never rejects. */
export async function waitForTakeover(
  feed: TakeoverFeed,
  after: number,
  maxMs: number,
  selfPid: number,
  signal?: AbortSignal,
): Promise<TakeoverWaitResult> {
  if (signal?.aborted) return { status: 'aborted' }
  const { promise, resolve } = Promise.withResolvers<TakeoverWaitResult>()
  const abort = () => resolve({ status: 'aborted' })
  function judge(): void {
    try {
      if (!feed.available()) resolve({ status: 'unavailable' })
      const takeover = takeoverAfter(feed.facts(), after, selfPid)
      if (takeover) resolve({ status: 'takeover', ...takeover })
    } catch {
      resolve({ status: 'unavailable' })
    }
  }

  let unsubscribe: () => void
  try {
    unsubscribe = feed.onChange(judge)
  } catch {
    return { status: 'unavailable' }
  }
  signal?.addEventListener('abort', abort, { once: true })
  const timer = setTimeout(() => resolve({ status: 'none' }), maxMs)
  judge()
  const result = await promise
  clearTimeout(timer)
  signal?.removeEventListener('abort', abort)
  try {
    unsubscribe()
  } catch {
    // The wait has its result.
  }
  return result
}
