interface CallLimit {
  signal: AbortSignal
  /** Returns undefined until the timeout or the caller has ended the call. */
  endedBy(): 'timeout' | 'aborted' | undefined
}

/** Joins a call's time limit with its caller's own signal. */
export function limitCall(timeoutMs?: number, caller?: AbortSignal): CallLimit {
  const deadline = timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs)
  const signal = AbortSignal.any([caller, deadline].filter((each) => each !== undefined))
  return {
    signal,
    endedBy() {
      if (!signal.aborted) return undefined
      return signal.reason === deadline?.reason ? 'timeout' : 'aborted'
    },
  }
}
