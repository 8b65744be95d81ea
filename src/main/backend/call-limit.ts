import { unrefTimer } from '../../shared/util/unref-timer.ts'

interface CallLimit {
  signal: AbortSignal
  /** Returns undefined until the timeout or the caller has ended the call. */
  endedBy(): 'timeout' | 'aborted' | undefined
  /** Clears the timer once the call has ended. */
  release(): void
}

/** Unlike the timer of `AbortSignal.timeout`, this one need not outlive a call that ends early. */
function startDeadline(timeoutMs: number): { deadline: AbortSignal; release(): void } {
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
