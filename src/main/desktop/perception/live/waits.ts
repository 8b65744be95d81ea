/*
 * Turns the changing state of the eyes stream into promises. Each wait is built on `wait`, which
 * runs a check at the start and at each notification, and ends on a result, a timeout or an abort.
 * `waitForQuiet` adds `judgeSettle` and a timer of its own, because the mere passing of time
 * notifies nobody. The waits only read the shared state; to get a newer walk they send the helper
 * a refresh.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import { numberOr } from '../../../../shared/util/json.ts'
import type { EyesStream } from './eyes-stream.ts'
import type { PerceptionSnapshot, QuietWaitResult, SequenceWaitResult, SettleJudgement } from './records.ts'

const STORE_WALK_WAIT_MS = 800

/**
 * `Result` must not include undefined, which means "not yet". False and null are results and end
 * the wait.
 */
interface Wait<Result> {
  maxMs: number
  /** Returns the result, or undefined to keep waiting. */
  check(): Result | undefined
  onTimeout(): Result
  /** The result on an abort or `cancelAllWaits`. A wait without it can't be cancelled. */
  aborted?: Result
  /**
   * Needs `aborted` beside it, which is what the promise resolves with on an abort.
   */
  signal?: AbortSignal
}

export interface QuietRequest {
  /** When the act was sent, in milliseconds since 1970. */
  after: number
  /** How long the act may show nothing. */
  floorMs?: number
  quietMs: number
  maxMs: number
  signal?: AbortSignal
}

/** The waits on the eyes stream. They wake on its notifications and never poll. */
export function createWaits(stream: EyesStream, read: () => PerceptionSnapshot | null) {
  const { state } = stream
  // Holds only pending waits that have an `aborted` result; `finish` takes each one out again.
  const cancels = new Set<() => void>()
  const currentSeq = () => (stream.live ? state.sequence : -1)

  function wait<Result>({ maxMs, check, onTimeout, aborted, signal }: Wait<Result>) {
    const { promise, resolve } = Promise.withResolvers<Result>()
    const timer = setTimeout(() => finish(onTimeout()), maxMs)
    const unsubscribe = stream.changed.add(recheck)
    const cancel = () => finish(aborted as Result)

    // The one way out for a result, a timeout and an abort, so no timer or listener outlives the
    // wait.
    function finish(result: Result): void {
      clearTimeout(timer)
      unsubscribe()
      cancels.delete(cancel)
      signal?.removeEventListener('abort', cancel)
      resolve(result)
    }

    function recheck(): void {
      // A signal that was aborted before the wait began fires no event, so it is looked at here
      // too.
      const result = signal?.aborted ? aborted : check()
      if (result !== undefined) finish(result)
    }

    if (aborted !== undefined) cancels.add(cancel)
    signal?.addEventListener('abort', cancel)
    return {
      recheck,
      // The first check is kept out of `wait` itself, because the check of `waitForQuiet` uses
      // `waiting`, which is only assigned once `wait` has returned.
      start() {
        recheck()
        return promise
      },
    }
  }

  // "blind" means that there is no evidence to judge by, "owed" that quiet time or a newer walk is
  // still lacking. With `after` 1000, a pixel change at 1040 and `quietMs` 50, it owes 30 ms at
  // 1060. From 1090 on it is quiet, provided that a finished walk is from 1040 or later.
  function judgeSettle(after: number, quietMs: number, minSeq = 0): SettleJudgement {
    const { frame, walk, changes } = state
    if (!stream.watching) return { kind: 'blind', reason: 'starting' }
    if (!stream.live) return { kind: 'blind', reason: 'silent' }
    if (frame.at < after || !frame.usable) return { kind: 'blind', reason: 'no-frame' }
    if (walk.at === 0 || walk.at < after || state.sequence < minSeq) return { kind: 'blind', reason: 'no-ax' }
    const changedAt = Math.max(after, changes.lastChangeAt)
    const fresh = !walk.pending && walk.at >= Math.max(changes.lastAt.pixels, changes.lastAt.notify)
    const ms = changedAt + quietMs - Date.now()
    return ms <= 0 && fresh ? { kind: 'quiet' } : { kind: 'owed', ms, fresh, changedAt }
  }

  async function waitForQuiet({
    after,
    floorMs = 0,
    quietMs,
    maxMs,
    signal,
  }: QuietRequest): Promise<QuietWaitResult> {
    type Ending = Pick<QuietWaitResult, 'status' | 'reason' | 'observation'>
    const started = performance.now()
    // Begins before the stream is checked, because every result includes the counts, even an
    // unavailable one.
    const activity = state.changes.startCounting(after)
    const resultOf = (ending: Ending) => ({
      ...ending,
      ...activity(),
      elapsedMs: performance.now() - started,
    })
    const reason = stream.whyNotStarted()
    if (reason) return resultOf({ status: 'unavailable', reason })

    let quietTimer: NodeJS.Timeout | undefined
    const waiting = wait<Ending>({
      maxMs,
      signal,
      aborted: { status: 'aborted' },
      check() {
        if (!stream.running) return { status: 'unavailable', reason: stream.refusal ? 'refused' : 'exited' }
        const verdict = judgeSettle(after, quietMs)
        // The floor holds only while the act has shown nothing. With `after` 1000, `floorMs` 300
        // and `quietMs` 50, an unchanged screen is quiet at 1300 at the earliest; after a change
        // at 1100, 1150 is enough.
        const floorLeftMs = state.changes.lastChangeAt > after ? 0 : after + floorMs - Date.now()
        if (verdict.kind === 'quiet' && floorLeftMs <= 0)
          return { status: 'quiet', observation: read() ?? undefined }
        // The other blind reasons can pass as the helper delivers, so they keep the wait going.
        if (verdict.kind === 'blind' && verdict.reason === 'silent')
          return { status: 'unavailable', reason: 'silent' }
        // Each check replaces the timer of the one before, so at most one is pending.
        clearTimeout(quietTimer)
        if (verdict.kind === 'quiet') quietTimer = setTimeout(waiting.recheck, floorLeftMs)
        else if (verdict.kind === 'owed' && verdict.ms > 0)
          quietTimer = setTimeout(waiting.recheck, verdict.ms)
        // An action that changed nothing causes no frame and no walk by itself.
        else if (!state.walk.pending) stream.send({ kind: 'refresh' })
        return undefined
      },
      onTimeout: () =>
        judgeSettle(after, quietMs).kind === 'blind'
          ? { status: 'unavailable', reason: 'timeout' }
          : { status: 'moving' },
    })
    const ending = await waiting.start()
    // `finish` clears only the timer for `maxMs`, so this one would still fire after a timeout or
    // an abort.
    clearTimeout(quietTimer)
    return resultOf(ending)
  }

  return {
    currentSeq,
    judgeSettle,
    waitForQuiet,

    /** Resolves with true once the row list is whole. */
    async waitForComplete(maxMs = STORE_WALK_WAIT_MS, signal?: AbortSignal): Promise<boolean> {
      // Unlike `refresh`, this doesn't start the helper: a stream that isn't watching gives false
      // at once.
      if (signal?.aborted || !stream.allowed() || !stream.watching) return false
      if (!state.listPartial) return true
      if (state.walk.cut) return false
      stream.touch()
      if (!state.walk.pending && state.walk.valid) stream.send({ kind: 'refresh' })
      const check = () => {
        if (!stream.watching) return false
        if (!state.listPartial) return true
        // A cut list counts as final only when no walk is under way that could still complete it.
        return state.walk.cut && !state.walk.pending ? false : undefined
      }
      return wait({
        maxMs: clamp(maxMs, 1, 2000),
        signal,
        aborted: false,
        check,
        onTimeout: () => false,
      }).start()
    },

    /** Resolves as soon as anything newer than `minSeq` has arrived. */
    async waitForSequence(request: {
      minSeq?: number
      maxMs?: number
      signal?: AbortSignal
    }): Promise<SequenceWaitResult> {
      type Ending = Pick<SequenceWaitResult, 'status' | 'reason'>
      const started = performance.now()
      const minSeq = Number.isSafeInteger(request.minSeq) ? request.minSeq! : 0
      const reason = stream.whyNotStarted()
      const ending: Ending = reason
        ? { status: 'unavailable', reason }
        : await wait<Ending>({
            maxMs: clamp(numberOr(request.maxMs, 600), 0, 5000),
            signal: request.signal,
            aborted: { status: 'aborted' },
            check() {
              if (!stream.running) return { status: 'unavailable', reason: 'exited' }
              if (!stream.live) return { status: 'unavailable', reason: 'silent' }
              return state.sequence > minSeq ? { status: 'passed' } : undefined
            },
            onTimeout: () => ({ status: 'timeout' }),
          }).start()
      return { ...ending, seq: currentSeq(), elapsedMs: performance.now() - started }
    },

    /** Resolves with a snapshot from a walk that began after this call, or with null. */
    async refresh(timeoutMs = 1500, signal?: AbortSignal): Promise<PerceptionSnapshot | null> {
      if (signal?.aborted || !stream.start()) return null
      // Taken before the request is sent, so that the walk it causes can't look older than the
      // request.
      const askedAt = Date.now()
      stream.send({ kind: 'refresh' })
      return wait<PerceptionSnapshot | null>({
        maxMs: clamp(timeoutMs, 1, 5000),
        signal,
        aborted: null,
        check() {
          if (!stream.running) return null
          return stream.live && state.walk.at >= askedAt && !state.walk.pending ? read() : undefined
        },
        onTimeout: () => null,
      }).start()
    },

    waitForUsableFrame: (maxMs: number): Promise<boolean> =>
      wait({
        maxMs,
        // A missing frame becomes undefined, to keep waiting; false is left for a helper that has
        // stopped.
        check: () => (stream.running ? stream.hasFrame || undefined : false),
        onTimeout: () => false,
      }).start(),

    cancelAllWaits(): void {
      // Goes through a copy, since each cancel deletes itself from the set.
      for (const cancel of [...cancels]) cancel()
    },
  }
}
