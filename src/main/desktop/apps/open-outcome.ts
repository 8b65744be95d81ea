import { asObject } from '../../../shared/util/json.ts'
import { pause } from '../../../shared/util/pause.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { ActivationIdentity } from './activation-identity.ts'
import { isSameName } from './app-names.ts'

const OPEN_READY_WAIT_MS = 4000
const OPEN_READY_POLL_MS = 200
const OPEN_READY_PRECHECK_MS = 150
const SAFETY_MS = 50
const NAME_MAX = 120

interface FrontApp {
  app: string
  bundle: string
}

export interface OpenReadinessDeps {
  /** Whether the front application can be detected on this system. */
  enabled(): boolean
  resolve(name: string): Promise<ActivationIdentity | null>
  /** The application in front. */
  front(): Promise<FrontApp>
  /** The front application from the live feed; null without a feed. */
  feedFront(): (FrontApp & { seq: number }) | null
  /** Waits until the stream has passed `minSeq`. */
  feedMoved(minSeq: number, maxMs: number): Promise<'passed' | 'timeout' | 'aborted' | 'unavailable'>
  now?(): number
  sleep?(ms: number): Promise<void>
  waitMs?: number
  pollMs?: number
  precheckMs?: number
}

/** Whether the application in front is the one that was asked for. */
export function frontIsOpened(
  front: FrontApp | null,
  asked: string,
  identity: ActivationIdentity | null,
): boolean {
  if (!front) return false
  if (front.bundle && identity?.bundle) return isSameName(front.bundle, identity.bundle)
  return front.app !== '' && [asked, identity?.app ?? ''].some((name) => isSameName(name, front.app))
}

/**
 * Wraps the open handler so that its result says whether the application came to the front, and how that was
 * detected.
 */
export function withReadyAfterOpen(deps: OpenReadinessDeps) {
  const {
    now = Date.now,
    sleep = pause,
    waitMs = OPEN_READY_WAIT_MS,
    pollMs = OPEN_READY_POLL_MS,
    precheckMs = OPEN_READY_PRECHECK_MS,
  } = deps

  function feedFront() {
    try {
      return deps.feedFront()
    } catch {
      return null
    }
  }

  /** Returns how the application was detected in front, or null on timeout. */
  async function watch(isOpened: (front: FrontApp | null) => boolean, since: number | undefined) {
    const deadline = now() + waitMs
    let isOver = false

    async function watchFeed(): Promise<'event'> {
      let last: number | undefined
      while (since !== undefined && !isOver && now() < deadline) {
        const front = feedFront()
        // A feed that returns at once without a change would otherwise be polled for ever.
        if (!front || front.seq === last) break
        last = front.seq
        if (front.seq > since && isOpened(front)) return 'event'
        const end = await deps.feedMoved(front.seq, Math.max(1, deadline - now()))
        if (end === 'unavailable' || end === 'aborted') break
      }
      throw new Error('not seen')
    }

    async function poll(): Promise<'poll'> {
      while (!isOver && now() + pollMs <= deadline) {
        await sleep(pollMs)
        if (isOpened(await deps.front().catch(() => null))) return 'poll'
      }
      throw new Error('not seen')
    }

    const via = await settledWithin(Promise.any([watchFeed(), poll()]), waitMs + SAFETY_MS, null)
    isOver = true
    return via
  }

  return <Event>(handler: (event: Event, name: unknown) => unknown) =>
    async (event: Event, name: unknown): Promise<unknown> => {
      const asked = typeof name === 'string' ? name.trim().slice(0, NAME_MAX) : ''
      if (!asked || !deps.enabled()) return handler(event, name)

      let identity: ActivationIdentity | null = null
      const resolving = deps
        .resolve(asked)
        .catch(() => null)
        .then((found) => {
          identity = found
        })
      const isOpened = (front: FrontApp | null) => frontIsOpened(front, asked, identity)
      const fed = feedFront()
      const looked = Promise.all([fed ?? deps.front(), resolving]).then(([front]) => isOpened(front))
      const wasInFront = await settledWithin(looked, precheckMs, false)

      const result = await handler(event, name)
      const record = asObject(result)
      if (record?.ok !== true) return result
      const via = wasInFront ? 'already' : await watch(isOpened, fed?.seq)
      return via ? { ...record, ready: true, via } : { ...record, ready: false }
    }
}
