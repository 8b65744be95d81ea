import type { WorkerBlock } from '../../../../shared/backend/protocol/worker-turn.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import type { CheckpointCall } from '../../contract/checkpoint.ts'
import { elapsedText } from '../elapsed.ts'
import { type ToolUse, textOfBlocks, toolResult } from '../turns/messages.ts'
import type { Observation } from './call-keys.ts'
import { describeCall } from './describe-call.ts'
import { AFTER_QUESTION, type CallResult, type Execute } from './execute-call.ts'

/** Long enough for most tests and builds, and short enough for the model's cache to stay valid. */
export const HEARTBEAT_MS = 180_000
const IDLE_POLL_MS = 1000

const afterRunning = (label: string) =>
  `Not run: "${label}" is still running, and this call may need its result. Make the call again when that result is there.`

interface OutlivingCall {
  call: ToolUse
  work: Promise<CallResult>
  startedAt: number
  state(): string
}

/** The calls that ran on when a run ended with a question, by their ids. The next run gets their results. */
export type OutlivingCalls = Map<string, OutlivingCall>

interface TurnCallsDeps {
  outliving?: OutlivingCalls
  execute: Execute
  isReadOnly(call: ToolUse): boolean
  signal: AbortSignal
  heartbeatMs: number
  /** Stores the results that are there so far. */
  save(results: WorkerBlock[]): Promise<void>
  /** A call that had run on returned. */
  onLateResult(): void
}

interface RunningCall extends CheckpointCall {
  startedAt: number
  /** How the program stands that the call waits for. */
  state(): string
}

/**
 * Runs the tool calls of the model's turns. A call that takes longer than a heartbeat runs on beside the conversation,
 * and its result is added when it returns.
 */
export function createTurnCalls(deps: TurnCallsDeps) {
  const { execute, isReadOnly, signal, heartbeatMs, save, onLateResult, outliving = new Map() } = deps
  const running = new Map<string, RunningCall>()
  let pending: CheckpointCall[] = []
  let arrivals: string[] = []
  let askedLate = false
  let heartbeatDue = false
  let ended = false
  let wake: (() => void) | undefined

  const noteOf = (call: ToolUse): CheckpointCall => ({
    id: call.id,
    name: call.name,
    label: describeCall(call),
    ...(isReadOnly(call) && { readOnly: true }),
  })

  function runOn(outlives: OutlivingCall): void {
    const { call, work, startedAt, state } = outlives
    const { id, name } = call
    running.set(id, { ...noteOf(call), startedAt, state })
    outliving.set(id, outlives)
    heartbeatDue = true
    const arrive = (text: string, failed: boolean) => {
      if (!running.delete(id) || ended) return
      outliving.delete(id)
      arrivals.push(`Result of the earlier ${name} call (${id})${failed ? ', which failed' : ''}:\n${text}`)
      wake?.()
      onLateResult()
    }
    work.then(
      ({ output, failed, asked }) => {
        askedLate ||= asked
        arrive(textOfBlocks(output), failed)
      },
      (error) => arrive(messageOf(error), true),
    )
  }

  /** Resolves to null when the call outlasts the heartbeat. */
  async function settle(call: ToolUse): Promise<CallResult | null> {
    signal.throwIfAborted()
    const startedAt = Date.now()
    let state = () => ''
    const work = execute(call, (given) => {
      state = given
    })
    let timer: NodeJS.Timeout | undefined
    const heartbeat = new Promise<null>((resolve) => {
      timer = setTimeout(resolve, heartbeatMs, null)
      unrefTimer(timer)
    })
    const result = await untilAborted(Promise.race([work, heartbeat]), signal).finally(() =>
      clearTimeout(timer),
    )
    if (!result) runOn({ call, work, startedAt, state: () => state() })
    return result
  }

  for (const call of [...outliving.values()]) runOn(call)

  return {
    pending: () => pending,
    running: (): CheckpointCall[] =>
      [...running.values()].map(({ startedAt: _startedAt, state: _state, ...call }) => call),
    isIdle: () => running.size === 0,

    /** Runs one turn's calls. Resolves to their results in the calls' order, and whether the user was asked. */
    async run(
      calls: readonly ToolUse[],
    ): Promise<{ results: WorkerBlock[]; asked: boolean; observations: Observation[] }> {
      const slots: (WorkerBlock | undefined)[] = calls.map(() => undefined)
      const observations: Observation[] = []
      const results = () => slots.filter((slot) => slot !== undefined)
      pending = calls.map(noteOf)
      let asked = false
      let blocker = ''
      await save([])

      async function runOne(index: number): Promise<void> {
        const call = calls[index]!
        const readOnly = isReadOnly(call)
        const refusal = asked ? AFTER_QUESTION : blocker && !readOnly ? afterRunning(blocker) : ''
        const result = refusal ? { output: refusal, failed: true, asked: false } : await settle(call)
        pending = pending.filter(({ id }) => id !== call.id)
        if (!result) {
          if (!readOnly) blocker = describeCall(call)
          slots[index] = toolResult(
            call.id,
            `Still running after ${elapsedText(heartbeatMs)}. Its result arrives in a later message; do not start it again.`,
          )
        } else {
          asked ||= result.asked
          slots[index] = toolResult(call.id, result.output || '(no output)', result.failed)
          if (!result.asked && !refusal)
            observations.push({
              name: call.name,
              input: call.input,
              output: textOfBlocks(result.output),
              failed: result.failed,
            })
        }
        await save(results())
      }

      for (let index = 0; index < calls.length; ) {
        let end = index + 1
        if (isReadOnly(calls[index]!)) while (end < calls.length && isReadOnly(calls[end]!)) end++
        await Promise.all(calls.slice(index, end).map((_call, offset) => runOne(index + offset)))
        index = end
      }
      return { results: results(), asked, observations }
    },

    /** Takes what the model must be told of the calls that run on. */
    takeNotes(): string[] {
      const notes = arrivals
      arrivals = []
      if (heartbeatDue && running.size > 0) {
        const list = [...running.values()].map(
          ({ label, startedAt, state }) =>
            `${label} (${[elapsedText(Date.now() - startedAt), state()].filter(Boolean).join(', ')})`,
        )
        notes.push(
          `Still running: ${list.join('; ')}. Go on with what does not need them, or end your turn to wait. A server never ends by itself: once you have used it, stop it in \`terminal\`, or give your report with "[done]".`,
        )
      }
      heartbeatDue = false
      return notes
    },

    /** Whether a call that ran on has asked the user. */
    askedLate: () => askedLate,

    /** Waits until a call returns, `interrupted` is true, or a heartbeat has passed. */
    async wait(interrupted: () => boolean, activity: (line: string) => void): Promise<void> {
      const until = Date.now() + heartbeatMs
      const list = [...running.values()].map(
        ({ label, startedAt }) => `${label} (running ${elapsedText(Date.now() - startedAt)})`,
      )
      activity(`Waiting for ${list.join('; ')}.`)
      while (arrivals.length === 0 && !interrupted() && Date.now() < until) {
        signal.throwIfAborted()
        await new Promise<void>((resolve) => {
          wake = resolve
          unrefTimer(setTimeout(resolve, Math.min(IDLE_POLL_MS, until - Date.now())))
        })
        wake = undefined
      }
      signal.throwIfAborted()
      heartbeatDue ||= arrivals.length === 0 && !interrupted()
    },

    /** Nobody waits any longer for the calls that still run. */
    drop(): void {
      running.clear()
      outliving.clear()
    },

    /** What still arrives is for the next run. */
    end(): void {
      ended = true
      // A stop has ended their programs.
      if (signal.aborted) outliving.clear()
    },
  }
}
