import { unrefTimer } from '../../shared/util/unref-timer.ts'

/** Nothing can clear the timer of `AbortSignal.timeout`, which would stay for minutes after a call with a long limit. */
const LONG_LIMIT_MS = 120_000

interface CallLimit {
  signal: AbortSignal
  /** Returns undefined until the timeout or the caller has ended the call. */
  endedBy(): 'timeout' | 'aborted' | undefined
  /** Clears the timer of a long limit once the call has ended. */
  release(): void
}

function startDeadline(timeoutMs: number): { deadline: AbortSignal; release(): void } {
  if (timeoutMs < LONG_LIMIT_MS) return { deadline: AbortSignal.timeout(timeoutMs), release() {} }
  const controller = new AbortController()
  const end = () => controller.abort(new DOMException('The call took too long.', 'TimeoutError'))
  const timer = setTimeout(end, timeoutMs)
  unrefTimer(timer)
  return { deadline: controller.signal, release: () => clearTimeout(timer) }
}

/** Joins a call's time limit with its caller's own signal. */
export function limitCall(timeoutMs?: number, caller?: AbortSignal): CallLimit {
  const { deadline, release } = timeoutMs === undefined ? {} : startDeadline(timeoutMs)
  const signal = AbortSignal.any([caller, deadline].filter((each) => each !== undefined))
  return {
    signal,
    endedBy() {
      if (!signal.aborted) return undefined
      return signal.reason === deadline?.reason ? 'timeout' : 'aborted'
    },
    release: () => release?.(),
  }
}
