/*
 * Answers two kinds of wait that a page may ask for: one for the screen to fall quiet, one on the
 * sequence number of the live feed. Each kind has its own table of running waits keyed by request
 * id, so one id may be in use in both at once. A table registers the wait, asks whether the focus
 * refuses it, runs the work with an abort signal, asks again and then removes the entry. A cancel
 * or the end of the page fires that signal, and the entry stays until the work has answered.
 */
import { randomUUID } from 'node:crypto'
import type { Page } from '../../../../../platform/pages.ts'
import type { WaitReply } from '../../../../../shared/ipc/computer-acts.ts'
import { clamp } from '../../../../../shared/util/clamp.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../../shared/util/json.ts'
import { presentFields } from '../../../../../shared/util/present.ts'
import type { Perception } from '../../../../desktop/perception/install.ts'
import type { PerceptionService } from '../../../../desktop/perception/live/service.ts'
import { settleWhereArgs } from '../../../../desktop/perception/live/settle-args.ts'
import { span } from '../../../../telemetry/trace/spans.ts'
import type { ComputerFocus } from '../../focus/computer-focus.ts'
import { observationRefOf } from '../toolset-call.ts'

/**
 * Applied both when a wait is stored and when it is cancelled, so a longer id still finds its own
 * entry.
 */
const REQUEST_ID_MAX = 160
const QUIET_MS = { usual: 50, max: 500 }
const SETTLE_MS = { usual: 2500, max: 2500 }
const AFTER_MS = { usual: 600, max: 2000 }
const BAD_REQUEST: WaitReply = { ok: false, status: 'unavailable', reason: 'bad-request' }

type Sender = Pick<Page, 'id' | 'on'>
interface Waited {
  settle: Perception['settle']
  live: Pick<PerceptionService, 'waitForSequence'>
}

/**
 * With QUIET_MS, a missing value gives 50, 900 gives 500 and -5 gives 0.
 */
const within = (value: unknown, { usual, max }: { usual: number; max: number }) =>
  clamp(numberOr(value, usual), 0, max)

/** Waits that a page can cancel by their id, and that end with the page. */
function createWaitTable(focus: Pick<ComputerFocus, 'focusRefusal'>, duplicate: WaitReply) {
  // The key is the id alone, shared by the pages, so the sender is stored beside it to decide who
  // may cancel.
  const pending = new Map<string, { sender: number; handle: AbortController }>()
  return {
    async wait(
      sender: Sender,
      request: JsonObject,
      work: (signal: AbortSignal) => Promise<WaitReply>,
    ): Promise<WaitReply> {
      // A request without an id gets a random one. The page cannot cancel such a wait by name, but
      // it still ends when the page is destroyed.
      const id = textOr(request.requestId, '').slice(0, REQUEST_ID_MAX) || randomUUID()
      // Nothing is awaited between this check and the set below, so two requests with the same id
      // cannot both get in.
      if (pending.has(id)) return duplicate
      const handle = new AbortController()
      pending.set(id, { sender: sender.id, handle })
      const unsubscribe = sender.on('destroyed', () => handle.abort())
      const focusRefusal = () => focus.focusRefusal(observationRefOf(request), true)
      try {
        const refusal = await focusRefusal()
        if (refusal) return refusal
        const reply = await work(handle.signal)
        // The focus may have changed during the wait, so a refusal now replaces the reply. An
        // aborted reply is returned without asking again.
        return (reply.status !== 'aborted' && (await focusRefusal())) || reply
      } finally {
        unsubscribe()
        pending.delete(id)
      }
    },

    cancel(sender: Pick<Page, 'id'>, id: unknown): void {
      // Stored ids are never empty, so a cancel without a usable id finds nothing.
      const wait = pending.get(textOr(id, '').slice(0, REQUEST_ID_MAX))
      if (wait?.sender === sender.id) wait.handle.abort()
    },
  }
}

/** The waits of pages after an action: until the screen is quiet, or until the live feed has moved on. */
export function createPerceptionWaits(
  { settle: settled, live }: Waited,
  focus: Pick<ComputerFocus, 'focusRefusal'>,
) {
  const settles = createWaitTable(focus, BAD_REQUEST)
  const afters = createWaitTable(focus, { ...BAD_REQUEST, seq: -1 })

  async function settle(request: JsonObject, signal: AbortSignal): Promise<WaitReply> {
    // A time in the future is pulled back to now, and a missing one also becomes now by way of
    // infinity.
    const after = Math.min(Date.now(), numberOr(request.after, Number.POSITIVE_INFINITY))
    const options = {
      after,
      quietMs: within(request.quietMs, QUIET_MS),
      maxMs: within(request.maxMs, SETTLE_MS),
      signal,
    }
    const factsOf = (result: Awaited<ReturnType<Waited['settle']>>) => {
      const { status, frames, dirtyFrames, reason } = result
      return { status, frames, dirtyFrames, ...presentFields({ reason }), ...settleWhereArgs(result) }
    }
    const result = await span('perception.settle', {}, () => settled(options), {
      endArgs: (waited) => ({ ...factsOf(waited), capped: waited.status === 'moving' }),
    })
    // A screen that still moves at the end of the wait is a valid answer, so it counts as ok; the
    // trace marks it as capped.
    return {
      ok: ['quiet', 'moving'].includes(result.status),
      elapsedMs: result.elapsedMs,
      ...factsOf(result),
    }
  }

  async function after(minSeq: number, maxMs: number, signal: AbortSignal): Promise<WaitReply> {
    const result = await span('perception.after', {}, () => live.waitForSequence({ minSeq, maxMs, signal }), {
      endArgs: ({ status, seq, reason }) => ({
        passed: status === 'passed',
        seq,
        capped: status === 'timeout',
        ...presentFields({ reason }),
      }),
    })
    return { ok: ['passed', 'timeout'].includes(result.status), ...result }
  }

  return {
    cancelSettle: settles.cancel,
    cancelAfter: afters.cancel,

    handlePerceptionSettle(sender: Sender, given: unknown): Promise<WaitReply> {
      const request = asObject(given) ?? {}
      return settles.wait(sender, request, (signal) => settle(request, signal))
    },

    async handlePerceptionAfter(sender: Sender, given: unknown): Promise<WaitReply> {
      const request = asObject(given) ?? {}
      const minSeq = numberOr(request.minSeq, -1)
      // A missing minSeq becomes -1 and is refused here with negative and fractional numbers,
      // before a wait is registered. Zero is accepted.
      if (!Number.isSafeInteger(minSeq) || minSeq < 0) return { ...BAD_REQUEST, seq: -1 }
      return afters.wait(sender, request, (signal) => after(minSeq, within(request.maxMs, AFTER_MS), signal))
    },
  }
}
