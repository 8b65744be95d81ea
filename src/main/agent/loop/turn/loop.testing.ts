/*
 * Runs the real loop in tests against a scripted planner and tools that do nothing but wait and
 * record. scriptedLoop builds the dependencies and the records of requests, tool calls and
 * activity; startScriptedAsk starts runLoop with them and returns handles to stop and finish the
 * ask. Time comes from Date.now and timers, so a test file installs the fake clock first, and
 * finish then moves it on until the ask has ended.
 */
import { afterEach, beforeEach, vi } from 'vitest'
import { ORDER_KINDS } from '../../../../shared/backend/protocol/order-kinds.ts'
import { type WirePlan, type WireStep, wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { OrderReading, ReadOrders } from '../../../safety/orders/reading.ts'
import { createOutflows } from '../../../safety/outflow/outflows.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import { reuseOpenTarget } from '../../targets/addresses.ts'
import { type ActionLogEntry, type EntryKind, entriesOf } from '../action-log/entries.ts'
import type { TargetProbe } from '../checks/probe/target-probe.ts'
import type { Planner, PlannerRequest } from '../planner/records.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../tool-contract.ts'
import type { AskDeps } from './ask.ts'
import { runLoop } from './run-loop.ts'

export function fakeClockForTests(): void {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())
}

/**
 * The input is given as an object here, because step turns it into the JSON text that a wire step
 * carries.
 */
type StepFields = Partial<Omit<WireStep, 'input'>> & { input?: object }

/** The test tools read `ms` (how long the step takes) and `receipt` from `input`. */
export const step = (id: string, tool: string, { input = {}, ...given }: StepFields = {}): WireStep =>
  wireStep({ id, tool, input: JSON.stringify(input), ...given })

export const plan = (steps: WireStep[], given: Partial<WirePlan> = {}): WirePlan =>
  wirePlan({ steps, ...given })
export const answerPlan = (text: string, given: Partial<WirePlan> = {}) =>
  plan([step('reply', 'answer', { text })], given)

const unknown = async () => null
/** Knows nothing of the screen, the files or the sessions. */
export const blindProbe: TargetProbe = {
  front: unknown,
  isFront: unknown,
  windows: unknown,
  tabs: unknown,
  text: unknown,
  file: unknown,
  sessionTail: unknown,
  memory: unknown,
}

/** Covers each kind of act, on anything. */
const EVERY_ORDER: OrderReading = {
  orders: ORDER_KINDS.filter((kind) => kind !== 'private'),
  names: [],
  sends: [],
}

/**
 * A plain plan is wrapped in a successful reply; a function can wait, fail or look at the request
 * and its signal.
 */
export type ScriptedTurn = WirePlan | Planner

/** The dependencies of a loop whose planner answers from a list and whose tools only note their calls. */
export function scriptedLoop(
  turns: ScriptedTurn[],
  {
    readOrders = async () => EVERY_ORDER,
    ...given
  }: Partial<Omit<AskDeps, 'probe'>> & { probe?: Partial<TargetProbe>; readOrders?: ReadOrders } = {},
) {
  const requests: PlannerRequest[] = []
  const calls: ToolRunContext[] = []
  /** "+id" when a step's tool starts, "-id" when it returns. */
  const activity: string[] = []

  // Each test tool shares this body. It notes the start, sleeps for `ms` on the step's signal and
  // notes the return even when cancelled, so "+a", "+b", "-a", "-b" shows two steps that
  // overlapped.
  async function run(context: ToolRunContext): Promise<ToolReceipt> {
    const { id, tool, text, input } = context.step
    calls.push(context)
    activity.push(`+${id}`)
    const finished = await sleepAbortable(Number(input.ms ?? 0), context.signal)
    activity.push(`-${id}`)
    if (!finished) return { ok: false, error: 'cancelled' }
    // The step's own `receipt` is spread last, so it can replace `ok` and `out` and make a step
    // fail.
    if (tool !== 'answer') return { ok: true, out: `${id} output`, ...(input.receipt as object) }
    return {
      ok: true,
      out: text,
      artifact: await context.saveArtifact({ kind: 'text', title: 'answer', text }),
    }
  }
  const tool = (gate: LoopTool['gate'], lane?: LoopTool['lane']): LoopTool => ({ gate, lane, run })

  // The order of the spreads matters: given members replace the defaults, while tools and probe
  // come after them and are merged by name, so a test that gives one tool keeps the others.
  const deps: AskDeps = {
    log() {},
    say() {},
    now: () => Date.now(),
    clock: () => Date.now(),
    sleep: pause,
    protocol: 2,
    async plan(request, signal) {
      // The request is noted first, so the length of the list also picks the turn: the first call
      // reads turns[0]. A call to the routine model takes an entry of the script too.
      requests.push(request)
      // A script that is too short gets an answer, so that the loop can end instead of failing on
      // a missing plan.
      const turn = turns[requests.length - 1] ?? answerPlan('The script has ended.')
      return typeof turn === 'function'
        ? turn(request, signal)
        : { ok: true, plan: turn, ms: 1, model: 'test' }
    },
    confirm: async () => true,
    // A step that does more than read needs a confirmation, which the default `confirm` grants.
    judgeStep: (_askId, _stepId, { effect }) => ({
      decision: effect === 'read' ? 'allow' : 'confirm',
      rules: [],
      why: '',
    }),
    outflow: createOutflows(readOrders).of,
    reuseOpenTarget,
    ...given,
    tools: {
      answer: tool('none'),
      look: tool('none'),
      open: tool('none'),
      computer: tool('self', 'screen'),
      memory_write: tool('loop'),
      session: tool('loop', 'screen'),
      ...given.tools,
    },
    probe: { ...blindProbe, ...given.probe },
  }
  return { deps, requests, calls, activity }
}

type AskOptions = Parameters<typeof scriptedLoop>[1] & {
  request?: Partial<LoopRequest>
  situation?: Partial<Situation>
}

/** Starts an ask on the fake clock. */
export function startScriptedAsk(turns: ScriptedTurn[], { request, situation, ...given }: AskOptions = {}) {
  const entries: ActionLogEntry[] = []
  // A test that gives its own `log` replaces this one, and then `entries` and `logged` stay empty.
  const loop = scriptedLoop(turns, { log: (entry) => entries.push(entry), ...given })
  const stop = new AbortController()
  // The signal comes after the request's members, so that `stop` works whatever the request holds.
  const input = {
    ask_id: 'abc123-ask',
    said: 'tidy the notes',
    via: 'typed',
    ...request,
    signal: stop.signal,
  } as const
  const outcome = runLoop(
    { ...input, stopCause: () => 'user_new_ask' },
    { ...bareSituation(input.ask_id, input, Object.keys(loop.deps.tools), ''), ...situation },
    loop.deps,
  )
  return {
    ...loop,
    entries,
    logged: <Kind extends EntryKind>(kind: Kind) => entriesOf(entries, kind),
    stop: () => stop.abort(),
    async finish() {
      // The timers run before the outcome is awaited. The loop sleeps on the fake clock, so
      // awaiting it first would never return.
      await vi.runAllTimersAsync()
      const ended = await outcome
      // The states are keyed by step id, with the error after a colon, as in "failed:cancelled",
      // so a test can compare them all at once.
      return {
        ...ended,
        states: Object.fromEntries(
          ended.steps.map(({ id, state, error }) => [id, error ? `${state}:${error}` : state]),
        ),
        lines: ended.spoken.map(({ kind, text }) => `${kind}: ${text}`),
      }
    },
  }
}

/** A planner call that takes this long. */
export const after =
  (ms: number, reply: WirePlan): Planner =>
  async () => {
    await pause(ms)
    return { ok: true, plan: reply, ms }
  }
